import type { ReactNode } from "react";
import { Icon, IconGlyph, Label } from "../../controls";
import "./panels.css";

export interface AboutHostProperties {
  title: string;
  info?: string;
}

const defaultInfo =
  "Querying your Vantor Data using SQL, natural language or TypeScript/JavaScript.";

/** Greets the user of a notebook, and tells how to begin. */
export function AboutHost({ info = defaultInfo, title }: AboutHostProperties): ReactNode {
  return (
    <div className="aboutResultPanel">
      <div className="title">
        <Icon src={IconGlyph.CommentDiscussion} />
        <Label caption={title} />
      </div>
      <Label className="titleInfo" wrap caption={info} />
      <div className="instructions">
        <Label wrap caption="Execute \chat for natural language chat mode." />
        <Label wrap caption="Execute \sql to switch to SQL, \js to JS and \ts to TypeScript." />
        <Label wrap caption="Execute \help or \? for help; " />
      </div>
    </div>
  );
}
