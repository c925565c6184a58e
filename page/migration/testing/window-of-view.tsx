import { Component, type ReactNode } from "react";
import { render } from "vitest-browser-react";
import {
  type MigrationSubStepId,
  MigrationSubStepStatus,
} from "../../../protocol/migration-records";
import { MigrationAssistant } from "../assistant";
import type { StateChange } from "../state";
import type { SubStepView } from "../window-part";

/** Shows the view of one sub-step as the window does, redrawn after each change. */
export async function renderView(
  View: SubStepView,
  id: MigrationSubStepId,
  state: StateChange,
): Promise<MigrationAssistant> {
  const assistant = new MigrationAssistant();
  await assistant.updateState(state);
  const subStep = {
    id,
    caption: "",
    type: "",
    help: "",
    status: MigrationSubStepStatus.NOT_STARTED,
  };

  class Window extends Component {
    override componentDidMount(): void {
      assistant.listen((_before, drawn) => this.forceUpdate(drawn));
    }

    override render(): ReactNode {
      return (
        <div className="migrationWindow">
          <View assistant={assistant} state={assistant.state} subStep={subStep as never} />
        </div>
      );
    }
  }
  await render(<Window />);
  return assistant;
}
