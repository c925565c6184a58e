/*
 * Walks through the asset groups and shows one specimen per group with one picture per entry, so
 * additions to Assets appear without a change here. The key of each picture serves as its tooltip.
 */
import type { ReactNode } from "react";
import { Assets } from "../assets";
import { Icon } from "../icon";
import { Image } from "../image";
import { Specimen } from "./gallery";

export const title = "Pictures";

/** Groups whose pictures are shown in their own colours. */
const colored = ["overlay", "modules"];

export function Section(): ReactNode {
  return Object.entries(Assets).map(([group, pictures]) => (
    <Specimen key={group} title={group}>
      {Object.entries(pictures).map(([key, address]) => (
        <span key={key} title={key}>
          {colored.includes(group) ? <Image src={address} height={16} /> : <Icon src={address} />}
        </span>
      ))}
    </Specimen>
  ));
}
