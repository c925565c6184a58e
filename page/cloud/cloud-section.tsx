import { type ReactNode, use, useEffect, useState } from "react";
import { DocumentContext } from "../app";
import { Accordion } from "../controls";
import type { SectionProperties } from "../main/feature";
import { ModelTree } from "../main/side-bar/model-tree";
import { cloudMenu } from "./cloud-commands";
import { cloudLook } from "./cloud-look";
import type { NimbraTreeEntry } from "./model/entries";
import type { NimbraDataModel } from "./model/nimbra-data-model";
import { reloadProfiles } from "./reload-profiles";

/** The user's cloud accounts as a tree. */
export function CloudSection({ track }: SectionProperties): ReactNode {
  const model = use(DocumentContext)!.nimbraDataModel as NimbraDataModel;
  const [, redraw] = useState(0);
  useEffect(() => model.subscribe(() => redraw((count) => count + 1)), [model]);
  if (model.profiles.length === 0) {
    const { failure } = model;
    const caption = failure ? "<the profiles could not be loaded>" : "<no profiles found>";
    return <Accordion.Item caption={caption} data-tooltip={failure} />;
  }
  return (
    <ModelTree<NimbraTreeEntry>
      className="nimbraTree"
      model={model}
      roots={() => model.profiles}
      lookOf={cloudLook}
      menuOf={(entry) => cloudMenu(entry, () => track(reloadProfiles(model)))}
      track={track}
    />
  );
}
