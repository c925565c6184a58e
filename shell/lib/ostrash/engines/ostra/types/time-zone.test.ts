import { afterAll, afterEach, expect, it, vi } from "vitest";
import { type Account, passwordExpiration } from "../session/accounts";
import { TestServer } from "../testing/test-server";

const server = new TestServer();
const client = server.connect();
const machine = process.env.TZ;

afterEach(() => {
  vi.useRealTimers();
  client.run("SET time_zone = DEFAULT");
  if (machine === undefined) delete process.env.TZ;
  else process.env.TZ = machine;
});
afterAll(() => server.stop());

/** The machine in another place, at another time. */
function moveTo(zone: string, time?: string): void {
  process.env.TZ = zone;
  if (time) vi.useFakeTimers({ toFake: ["Date"], now: new Date(time) });
}

it.each([
  ["Asia/Kolkata", "SYSTEM", "2027-01-05 02:00:00"],
  ["Europe/Berlin", "+05:30", "2027-01-05 02:00:00"],
  ["America/Sao_Paulo", "Asia/Kolkata", "2027-01-05 02:00:00"],
  ["Asia/Kolkata", "America/Sao_Paulo", "2027-01-04 17:30:00"],
])(
  "keeps a moment from elsewhere as the clock shows it: machine in %s, session in %s",
  (machine, zone, clock) => {
    moveTo(machine);
    client.run("CREATE TABLE shop.m (d DATE, t DATETIME, s TIMESTAMP)");
    client.run("SET time_zone = ?", zone);
    const moment = "2027-01-04T20:30:00.000Z";
    client.run("INSERT INTO shop.m VALUES (?, ?, ?)", moment, moment, moment);
    expect([
      client.rows("SELECT * FROM shop.m WHERE t = ? AND s = '2027-01-04T22:30:00+02:00'", moment),
      client.value("SELECT UNIX_TIMESTAMP(t) FROM shop.m"),
      client.rows("SELECT DATE(?), TIME(?), CAST(? AS TIME)", moment, moment, moment),
    ]).toEqual([
      [[clock.slice(0, 10), clock, clock]],
      Date.parse(moment) / 1000,
      [[clock.slice(0, 10), clock.slice(11), clock.slice(11)]],
    ]);
    client.run("DROP TABLE shop.m");
  },
);

it.each([
  ["2027-07-01 12:00:00", "SYSTEM", "UTC", "2027-07-01 10:00:00"],
  ["2027-01-01 12:00:00", "SYSTEM", "+00:00", "2027-01-01 11:00:00"],
  ["2027-07-01 12:00:00", "Asia/Tokyo", "America/New_York", "2027-06-30 23:00:00"],
  // An hour that the clocks leave out, and one that they show twice.
  ["2027-03-28 02:30:00", "Europe/Berlin", "UTC", "2027-03-28 01:30:00"],
  ["2027-10-31 02:30:00", "SYSTEM", "UTC", "2027-10-31 00:30:00"],
  ["2027-01-01 12:00:00", "Mars/Base", "UTC", null],
  ["2027-01-01 12:00:00", "UTC", "+15:00", null],
])("converts %s from %s to %s", (time, from, to, expected) => {
  moveTo("Europe/Berlin");
  expect(client.value("SELECT CONVERT_TZ(?, ?, ?)", time, from, to)).toBe(expected);
});

it("tells the time by the clock that was set, and knows no others", () => {
  moveTo("Europe/Berlin", "2027-10-31T01:30:00Z");
  const now = "SELECT NOW(), UNIX_TIMESTAMP(), FROM_UNIXTIME(0)";
  expect(client.rows(now)).toEqual([["2027-10-31 02:30:00", 1824946200, "1970-01-01 01:00:00"]]);
  client.run("SET time_zone = 'Asia/Tokyo'");
  expect(client.rows(now)).toEqual([["2027-10-31 10:30:00", 1824946200, "1970-01-01 09:00:00"]]);
  for (const zone of ["Mars/Base", "+15:00", "-14:00", ""])
    expect(client.error("SET time_zone = ?", zone)).toMatch(/^1298/);
});

/** A server of its own on a machine in Berlin, with a session there and one in Greenwich. */
function berlin() {
  moveTo("Europe/Berlin");
  const other = new TestServer();
  const [here, greenwich] = [other.connect(), other.connect()];
  greenwich.run("SET time_zone = '+00:00'");
  return { other, here, greenwich };
}

it("gives the TIMESTAMPs of a dump back as the same moments, and all else as it was written", () => {
  const { other, here } = berlin();
  for (const sql of [
    "SET @OLD_TIME_ZONE = @@TIME_ZONE, TIME_ZONE = '+00:00'",
    "CREATE TABLE shop.d (s TIMESTAMP, t DATETIME, e TIMESTAMP DEFAULT '1970-01-01 00:00:01')",
    "INSERT INTO shop.d (s, t) VALUES ('2027-07-01 10:00:00', '2027-07-01 10:00:00')",
    "SET TIME_ZONE = @OLD_TIME_ZONE",
  ])
    here.run(sql);
  expect(here.rows("SELECT * FROM shop.d")).toEqual([
    ["2027-07-01 12:00:00", "2027-07-01 10:00:00", "1970-01-01 01:00:01"],
  ]);
  // The server goes on a journey.
  moveTo("Asia/Tokyo");
  expect(here.value("SELECT s FROM shop.d WHERE s = '2027-07-01 19:00'")).toBe(
    "2027-07-01 19:00:00",
  );
  other.stop();
});

it("works out what a table holds by the server's own clock, whoever writes and reads", () => {
  const { other, here, greenwich } = berlin();
  here.run(`CREATE TABLE shop.g (n BIGINT, s TIMESTAMP, CHECK (s < '2028-01-01'),
    made TIMESTAMP AS (FROM_UNIXTIME(n)) STORED, seen TIMESTAMP AS (FROM_UNIXTIME(n)),
    day DATE AS (DATE(s)) STORED, seconds BIGINT AS (UNIX_TIMESTAMP(s)), KEY (seen), KEY (seconds))`);
  const seconds = Date.parse("2027-07-01T22:30:00Z") / 1000;
  greenwich.run("INSERT INTO shop.g (n, s) VALUES (?, FROM_UNIXTIME(?))", seconds, seconds);
  const query = `SELECT made, seen, day, seconds FROM shop.g WHERE seconds = ${seconds} AND seen = s`;
  expect([greenwich.rows(query), here.rows(query)]).toEqual([
    [["2027-07-01 22:30:00", "2027-07-01 22:30:00", "2027-07-02", seconds]],
    [["2027-07-02 00:30:00", "2027-07-02 00:30:00", "2027-07-02", seconds]],
  ]);
  expect(greenwich.run("DELETE FROM shop.g WHERE seen = '2027-07-01 22:30'")).toBe(1);
  other.stop();
});

it("tells the hour apart that the clock shows twice", () => {
  const { other, here, greenwich } = berlin();
  const hours = ["2027-10-31 00:30:00", "2027-10-31 01:30:00", "2027-10-31 02:30:00"];
  here.run(
    "CREATE TABLE shop.h (s TIMESTAMP PRIMARY KEY, made TIMESTAMP DEFAULT CURRENT_TIMESTAMP)",
  );
  here.run("SET timestamp = ?", Date.parse("2027-10-31T01:30:00Z") / 1000);
  greenwich.run("INSERT INTO shop.h (s) VALUES (?), (?), (?)", ...hours.toReversed());
  here.run("CREATE TABLE shop.copy AS SELECT s FROM shop.h");
  here.run("INSERT INTO shop.h (s) VALUES ('2027-10-31 04:30:00')");
  const clock = ["02:30:00", "02:30:00", "03:30:00"].map((time) => `2027-10-31 ${time}`);
  const seconds = hours.map((time) => Date.parse(`${time}Z`) / 1000);
  expect([
    greenwich.rows("SELECT s FROM shop.copy ORDER BY s").flat(),
    greenwich.value("SELECT made FROM shop.h ORDER BY s DESC LIMIT 1"),
    here.rows("SELECT s, CONCAT(s), UNIX_TIMESTAMP(s), s + 0 FROM shop.copy ORDER BY s"),
  ]).toEqual([
    hours,
    "2027-10-31 01:30:00",
    clock.map((time, at) => [time, time, seconds[at], Number(time.replace(/\D/g, ""))]),
  ]);
  other.stop();
});

it("tells when something was made by the user's clock", () => {
  moveTo("Pacific/Kiritimati", "2027-01-31T12:00:00Z");
  client.run("CREATE TABLE shop.made (a INT)");
  client.run("CREATE TRIGGER shop.made_too BEFORE INSERT ON shop.made FOR EACH ROW SET NEW.a = 1");
  client.run("CREATE PROCEDURE shop.made_so() SELECT 1");
  client.run("CREATE EVENT shop.made_then ON SCHEDULE EVERY 1 DAY DO SELECT 1");
  client.run("CREATE USER made IDENTIFIED BY 'x' PASSWORD EXPIRE INTERVAL 1 DAY");
  const made = () =>
    [
      "create_time FROM information_schema.tables WHERE table_name = 'made'",
      "created FROM information_schema.triggers WHERE trigger_name = 'made_too'",
      "created FROM information_schema.routines WHERE routine_name = 'made_so'",
      "created FROM information_schema.events WHERE event_name = 'made_then'",
      "password_last_changed FROM ostra.user WHERE user = 'made'",
    ].map((time) => client.value(`SELECT ${time}`));
  expect(made()).toEqual(Array(5).fill("2027-02-01 02:00:00"));
  // A day from then, which is not over on the 1st.
  const account = { passwordChangedAt: "2027-01-31 12:00:00", passwordLifetime: 1 } as Account;
  expect(passwordExpiration(account, 0)).toBe("2027-02-02");
  client.run("SET time_zone = '+01:00'");
  expect(made()).toEqual(Array(5).fill("2027-01-31 13:00:00"));
});

it("runs triggers in the order in which they were made", () => {
  client.run("CREATE TABLE shop.steps (a VARCHAR(9))");
  for (const name of ["z1", "b2", "a3"])
    client.run(
      `CREATE TRIGGER shop.${name} BEFORE INSERT ON shop.steps FOR EACH ROW SET NEW.a = CONCAT(NEW.a, '${name} ')`,
    );
  client.run("INSERT INTO shop.steps VALUES ('')");
  expect([
    client.value("SELECT a FROM shop.steps"),
    client.rows(
      "SELECT trigger_name FROM information_schema.triggers WHERE event_object_table = 'steps' ORDER BY action_order",
    ),
  ]).toEqual(["z1 b2 a3 ", [["z1"], ["b2"], ["a3"]]]);
});
