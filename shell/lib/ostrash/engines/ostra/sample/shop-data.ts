import { formatJson } from "../types/json";
import { utcText } from "../types/temporal";

export interface TableData {
  table: string;
  columns: string[];
  rows: (string | number | null)[][];
}

const firstNames =
  "Ada Amir Anna Ben Carla Chen Clara David Elena Emil Eva Felix Grace Hana Hugo Ines Ivan Jana Jonas Julia Kofi Lara Leo Lina Lucas Maja Marco Maria Mia Milan Nadia Noah Olga Omar Paula Pedro Rosa Sara Simon Sofia Tariq Tom Vera Yuki Zoe";
const lastNames =
  "Alvarez Andersen Bakker Becker Bianchi Costa Dubois Eriksen Fischer Garcia Haddad Hansen Horvat Ibrahim Ito Jansen Keller Kim Kowalski Laurent Lindqvist Martin Meyer Moreau Nagy Novak Okafor Olsen Peeters Petrov Ricci Rossi Sato Schmidt Silva Singh Smith Tanaka Vidal Weber Wilson Yilmaz";
const cities =
  "Vienna:AT Graz:AT Brussels:BE Ghent:BE Zurich:CH Berlin:DE Hamburg:DE Munich:DE Copenhagen:DK Madrid:ES Valencia:ES Helsinki:FI Lyon:FR Paris:FR Dublin:IE Milan:IT Turin:IT Amsterdam:NL Utrecht:NL Oslo:NO Krakow:PL Warsaw:PL Lisbon:PT Porto:PT Malmo:SE Stockholm:SE";

const products: [name: string, category: string, price: number][] = [
  ["Bread knife", "kitchen", 24.9],
  ["Cast iron pan", "kitchen", 59],
  ["Chopping board", "kitchen", 18.5],
  ["Coffee grinder", "kitchen", 44.95],
  ["Espresso cups, set of 4", "kitchen", 22],
  ["Herb scissors", "kitchen", 12.9],
  ["Kettle", "kitchen", 39.95],
  ["Mixing bowl", "kitchen", 14.5],
  ["Pepper mill", "kitchen", 27.9],
  ["Tea strainer", "kitchen", 6.5],
  ["Garden gloves", "garden", 9.9],
  ["Hand trowel", "garden", 11.5],
  ["Plant labels, 20 pieces", "garden", 4.95],
  ["Pruning shears", "garden", 32],
  ["Rain gauge", "garden", 8.5],
  ["Seed box", "garden", 19.95],
  ["Watering can, 10 l", "garden", 21.9],
  ["Wooden planter", "garden", 47.5],
  ["Desk lamp", "office", 69],
  ["Document tray", "office", 15.9],
  ["Fountain pen", "office", 34.5],
  ["Monitor stand", "office", 42],
  ["Notebook, dotted", "office", 11.95],
  ["Paper clips, 100 pieces", "office", 2.5],
  ["Pencil sharpener", "office", 7.9],
  ["Wall calendar", "office", 13.5],
  ["Cabin trolley", "travel", 129],
  ["Luggage scale", "travel", 16.9],
  ["Neck pillow", "travel", 23.5],
  ["Packing cubes, set of 3", "travel", 28.9],
  ["Passport cover", "travel", 12.5],
  ["Travel adapter", "travel", 19.9],
  ["Wash bag", "travel", 26],
  ["Camping stove", "outdoor", 54.95],
  ["Head torch", "outdoor", 31.9],
  ["Insulated bottle", "outdoor", 27.5],
  ["Picnic blanket", "outdoor", 36],
  ["Rain poncho", "outdoor", 17.95],
  ["Sleeping mat", "outdoor", 62.5],
  ["Tent pegs, 10 pieces", "outdoor", 9.5],
];

const colors = ["black", "white", "red", "green", "blue"];
const notes = [
  "Please ring twice",
  "Leave with the neighbour",
  "This is a present",
  "Call before delivery",
];

/** Numbers that look random but are the same on every machine. */
function dice(seed: number): (sides: number) => number {
  let state = seed;
  return (sides) => {
    state = (Math.imul(state, 1103515245) + 12345) >>> 0;
    return Math.floor((state / 2 ** 32) * sides);
  };
}

const dayLength = 86_400_000;
const firstDay = Date.UTC(2023, 0, 2);

const dateText = (time: number) => utcText(new Date(time));

/** The rows of the sample shop: two years of business, a little busier before each new year. */
export function shopData(): TableData[] {
  const roll = dice(20240);
  const pick = <T>(list: T[]): T => list[roll(list.length)];
  const customerRows = Array.from({ length: 480 }, (_, index) => {
    const [first, last] = [pick(firstNames.split(" ")), pick(lastNames.split(" "))];
    const [city, country] = pick(cities.split(" ")).split(":");
    const email = `${first}.${last}${index + 1}@example.com`.toLowerCase();
    const created = firstDay + roll(600) * dayLength + roll(dayLength);
    return [index + 1, first, last, email, city, country, roll(3) === 0 ? 1 : 0, dateText(created)];
  });
  const productRows = products.map(([name, category, price], index) => {
    const available = colors.filter(() => roll(3) === 0).join(",");
    const details = formatJson({ weight: 50 + roll(40) * 25, warranty: 1 + roll(3) });
    return [index + 1, name, category, price, 5 + roll(200), available || null, details];
  });
  const orderRows: TableData["rows"] = [];
  const itemRows: TableData["rows"] = [];
  let time = firstDay;
  for (let id = 10001; id <= 13600; id++) {
    const month = new Date(time).getUTCMonth();
    time += roll((month >= 10 ? 5 : 11) * 3_600_000);
    const age = 13600 - id;
    const status =
      age < 25
        ? pick(["new", "paid"])
        : age < 60
          ? "shipped"
          : roll(25) === 0
            ? "cancelled"
            : "delivered";
    const shipped =
      status === "shipped" || status === "delivered"
        ? dateText(time + (6 + roll(60)) * 3_600_000)
        : null;
    const note = roll(12) === 0 ? pick(notes) : null;
    orderRows.push([id, 1 + roll(customerRows.length), status, dateText(time), shipped, note]);
    const chosen = new Set(Array.from({ length: 1 + roll(4) }, () => roll(products.length)));
    for (const [line, product] of [...chosen].entries()) {
      itemRows.push([id, line + 1, product + 1, 1 + roll(roll(4) + 1), products[product][2]]);
    }
  }
  return [
    {
      table: "customers",
      columns: [
        "id",
        "first_name",
        "last_name",
        "email",
        "city",
        "country",
        "newsletter",
        "created_at",
      ],
      rows: customerRows,
    },
    {
      table: "products",
      columns: ["id", "name", "category", "price", "stock", "colors", "details"],
      rows: productRows,
    },
    {
      table: "orders",
      columns: ["id", "customer_id", "status", "ordered_at", "shipped_at", "note"],
      rows: orderRows,
    },
    {
      table: "order_items",
      columns: ["order_id", "line", "product_id", "quantity", "price"],
      rows: itemRows,
    },
  ];
}
