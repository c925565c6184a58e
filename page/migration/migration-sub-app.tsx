import type { ReactNode } from "react";
import { ComponentBase, type ComponentProperties } from "../controls";
import { MigrationAssistant } from "./assistant";
import { buildTiles, sectionKey } from "./plan/step-tree";
import type { MigrationState } from "./state";
import { Accordion } from "./window/accordion";
import { runFieldWatchers } from "./window/field-watchers";
import { getCurrentStepInfo } from "./window/navigation";
import { windowParts } from "./window-parts";

const watchers = windowParts.flatMap((part) => part.watchers ?? []);

/** The migration assistant, which has a window of its own. */
export class MigrationSubApp extends ComponentBase<ComponentProperties, { shown: MigrationState }> {
  readonly assistant = new MigrationAssistant();

  constructor(props: ComponentProperties) {
    super(props);
    for (const part of windowParts) {
      void this.assistant.updateState(part.initialState?.(this.assistant) ?? {});
    }
    this.state = { shown: this.assistant.state };
  }

  override componentDidMount(): void {
    this.assistant.listen(this.stateChanged);
    this.lifetime.own(() => {
      for (const part of windowParts) part.end?.(this.assistant);
      this.assistant.listen();
    });
    void this.open();
  }

  override render(): ReactNode {
    const { shown } = this.state;
    const tile = getCurrentStepInfo(shown);
    const sections = (tile?.steps ?? []).map((subStep) => {
      const key = sectionKey(tile!.id, subStep.id);
      const View = windowParts.find(({ views }) => views?.[subStep.id])?.views?.[subStep.id];
      const content = View && <View assistant={this.assistant} state={shown} subStep={subStep} />;
      return { key, caption: subStep.caption, content };
    });
    return (
      <div className="migrationWindow">
        <Accordion key={tile?.id} id="steps" header={tile?.caption} sections={sections} />
      </div>
    );
  }

  private stateChanged = (before: MigrationState, drawn: () => void): void => {
    this.setState({ shown: this.assistant.state }, drawn);
    for (const part of windowParts) part.stateChanged?.(this.assistant, before);
    void runFieldWatchers(this.assistant, before, watchers);
  };

  private async open(): Promise<void> {
    await this.assistant.updateState({ tiles: buildTiles(await this.assistant.client.getSteps()) });
  }
}
