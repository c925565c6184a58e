import type { ReactNode } from "react";
import type { MigrationSubStepState } from "../../../protocol/migration-records";
import { JsonView } from "../../controls";

/** All that the backend says against a sub-step, as it says it. */
export function ErrorList({ record }: { record?: MigrationSubStepState }): ReactNode {
  return (
    <ul className="errors">
      {record?.errors?.map(({ info, level, message, title, type }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: messages can be equal.
        <li key={index} className="error">
          <span className="level">{level}</span> <span className="type">{type}</span>{" "}
          <span className="title">{title}</span>
          <div className="message">{message}</div>
          <JsonView className="info" json={JSON.stringify(info ?? {})} />
        </li>
      ))}
    </ul>
  );
}
