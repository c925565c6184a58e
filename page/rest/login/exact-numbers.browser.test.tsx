import { expect, it } from "vitest";
import {
  bodyText,
  KaloJSON,
} from "../../../shell/lib/ostrash/plugins/kalo_plugin/sdk/typescript/exact-json";

it("stores the numbers within a JSON column again with all their digits", () => {
  const stored =
    '{"id":9007199254740993,"j":{"x":12345678901234567890,"list":[-9007199254740993,1]}}';
  const read = () => KaloJSON.parse(stored, { bigIntKeys: ["id"] }) as { j: { x: number } };
  expect(bodyText({ ...read(), more: 2 })).toBe(
    stored.replace("9007199254740993", '"$&"').replace(/}$/, ',"more":2}'),
  );
  const changed = read();
  changed.j.x = 5;
  expect(bodyText(changed.j)).toBe('{"x":5,"list":[-9007199254740993,1]}');
});
