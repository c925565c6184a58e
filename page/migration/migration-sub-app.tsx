import { createRef, type ReactNode } from "react";
import { MigrationSubStepId } from "../../protocol/migration-records";
import { AboutBox } from "../app";
import { startupProgress } from "../app/start/waiting";
import { appParameters, isDesktopHost } from "../base";
import { ComponentBase, type ComponentProperties } from "../controls";
import { requisitions } from "../messaging";
import { MigrationAssistant } from "./assistant";
import { DeveloperBar, sampleSource, sendWebMessage } from "./developer/developer-bar";
import { StepData } from "./developer/step-data";
import { Overview } from "./overview/migration-overview";
import { showFailure } from "./plan/failures";
import { type SubStep, sectionKey, type Tile } from "./plan/step-tree";
import { WorkStep } from "./results/work-step";
import type { MigrationState } from "./state";
import { Accordion } from "./window/accordion";
import { BusyOverlay } from "./window/busy-overlay";
import { closeOnRequest } from "./window/closing";
import { runFieldWatchers } from "./window/field-watchers";
import { Footer } from "./window/footer";
import { assistantTitle, Header, SourceFacts } from "./window/header";
import { getCurrentStepInfo, handleSectionExpansion, setSubStep } from "./window/navigation";
import { fetchTiles, reopen, setApplicationData, setCommandLineArguments } from "./window/opening";
import { WorkStageIcon } from "./window/step-status";
import { StepTiles } from "./window/tiles";
import type { SubStepView } from "./window-part";
import { windowParts } from "./window-parts";
import "./migration-sub-app.css";

const watchers = windowParts.flatMap((part) => part.watchers ?? []);
const views = new Map<MigrationSubStepId, SubStepView | undefined>(
  windowParts.flatMap((part) =>
    Object.entries(part.views ?? {}).map(([id, view]) => [Number(id), view] as const),
  ),
);

/** The migration assistant, which has a window of its own. */
export class MigrationSubApp extends ComponentBase<ComponentProperties, { shown: MigrationState }> {
  readonly assistant = new MigrationAssistant();

  private hasLostBackend = false;
  private readonly aboutBoxRef = createRef<AboutBox>();

  constructor(props: ComponentProperties) {
    super(props);
    for (const part of windowParts) {
      void this.assistant.updateState(part.initialState?.(this.assistant) ?? {});
    }
    this.state = { shown: this.assistant.state };
  }

  override componentDidMount(): void {
    const { assistant } = this;
    assistant.listen(this.stateChanged);
    this.lifetime.own(
      () => assistant.end(),
      this.endParts,
      requisitions.registerAll({
        setCommandLineArguments: (text) => setCommandLineArguments(assistant, text),
        setApplicationData: (text) => setApplicationData(assistant, text),
        showAbout: this.showAbout,
        desktopWindowCloseRequested: (request) => {
          this.endParts();
          return closeOnRequest(assistant, request);
        },
        socketStateChanged: async (isOpen) => {
          this.hasLostBackend ||= !isOpen;
          return true;
        },
        profileLoaded: async () => {
          if (this.hasLostBackend) await reopen(assistant);
          this.hasLostBackend = false;
          return true;
        },
      }),
    );
    void this.open();
  }

  private async open(): Promise<void> {
    const { assistant } = this;
    await fetchTiles(assistant);
    // Without a host that answers, developers migrate what the page's address names.
    const isAlone = appParameters.inDevelopment && !isDesktopHost();
    if (isAlone || appParameters.has("autoSendWebMessage")) {
      await sendWebMessage(sampleSource(assistant.state));
    }
  }

  /** What comes into view can stand above the end of a long form that has just gone. */
  override componentDidUpdate(
    _: ComponentProperties,
    { shown: before }: { shown: MigrationState },
  ) {
    const { shown } = this.state;
    const step = getCurrentStepInfo(shown);
    if (step?.number !== getCurrentStepInfo(before)?.number) {
      reveal("#steps > .header");
    } else if (step?.number === 1 && shown.currentSubStepId !== before.currentSubStepId) {
      reveal(`[data-key="${sectionKey(step.id, shown.currentSubStepId ?? 0)}"] > .sub-header`);
    }
  }

  override render(): ReactNode {
    const { shown } = this.state;
    if (shown.aborted) return null;
    return (
      <div className="migrationWindow">
        <BusyOverlay busy={shown.backendRequestInProgress} />
        {appParameters.get("renderDevHelpers") && (
          <DeveloperBar assistant={this.assistant} state={shown} />
        )}
        <Header state={shown} />
        {shown.aboutVisible && (
          <AboutBox
            ref={this.aboutBoxRef}
            title={`About ${assistantTitle}`}
            showLinks={false}
            additionalInfo={[
              ["Projects Path:", shown.projectsPath],
              ["Log Path:", shown.logPath],
            ]}
            onClose={() => void this.assistant.updateState({ aboutVisible: false })}
          />
        )}
        {shown.tiles.length === 0 ? startupProgress() : shown.project && this.renderContent(shown)}
        {shown.project && <Footer assistant={this.assistant} state={shown} />}
      </div>
    );
  }

  private renderContent(shown: MigrationState): ReactNode {
    const tile = getCurrentStepInfo(shown);
    return (
      <main>
        <SourceFacts state={shown} />
        <h2>Migration Steps</h2>
        <StepTiles assistant={this.assistant} state={shown} />
        <div className="work">
          {tile && this.renderSteps(shown, tile)}
          <Overview state={shown} />
        </div>
      </main>
    );
  }

  private renderSteps(shown: MigrationState, tile: Tile): ReactNode {
    const placeOf = (key: string) => ({ stepId: tile.id, subStepId: Number(key.split("_")[1]) });
    return (
      <Accordion
        id="steps"
        header={`${tile.number}. ${tile.caption}`}
        disableSections={tile.number === 1}
        sections={tile.steps.map((subStep) => {
          const key = sectionKey(tile.id, subStep.id);
          return {
            key,
            caption: (
              <>
                {subStep.caption}
                {/* The last page only has to be seen. */}
                {tile.number > 1 && subStep.id !== MigrationSubStepId.CONGRATS && (
                  <WorkStageIcon workStage={subStep.workStage} />
                )}
              </>
            ),
            content: (
              <div onClickCapture={() => this.focusSubStep(placeOf(key))}>
                {this.renderSubStep(shown, tile, subStep)}
                <StepData assistant={this.assistant} state={shown} id={subStep.id} />
              </div>
            ),
            expanded: isExpanded(shown, tile, subStep),
          };
        })}
        onSectionExpand={(key, expand) =>
          void handleSectionExpansion(this.assistant, placeOf(key), expand).catch(showFailure)
        }
      />
    );
  }

  private renderSubStep(shown: MigrationState, tile: Tile, subStep: SubStep): ReactNode {
    if (tile.number === 1 && subStep.id !== shown.currentSubStepId) return null;
    const View = views.get(subStep.id) ?? WorkStep;
    return <View assistant={this.assistant} state={shown} subStep={subStep} />;
  }

  private focusSubStep(place: { stepId: number; subStepId: MigrationSubStepId }): void {
    if (this.assistant.state.currentSubStepId !== place.subStepId) {
      void setSubStep(this.assistant, place);
    }
  }

  private stateChanged = (before: MigrationState, drawn: () => void): void => {
    this.setState({ shown: this.assistant.state }, drawn);
    for (const part of windowParts) part.stateChanged?.(this.assistant, before);
    runFieldWatchers(this.assistant, before, watchers).catch((error) => console.error(error));
  };

  private endParts = (): void => {
    for (const part of windowParts) part.end?.(this.assistant);
  };

  private showAbout = async (): Promise<boolean> => {
    await this.assistant.updateState({ aboutVisible: true });
    this.aboutBoxRef.current?.show();
    return true;
  };
}

function reveal(selector: string): void {
  document.querySelector(selector)?.scrollIntoView({ block: "nearest" });
}

function isExpanded(shown: MigrationState, tile: Tile, { id, status }: SubStep): boolean {
  const isOpen = shown.expandedSections.has(sectionKey(tile.id, id));
  // In the plan, only the section that the user works in has its form.
  if (tile.number === 1) return isOpen && id === shown.currentSubStepId;
  return isOpen || !(status === "NOT_STARTED" || status === "FINISHED");
}
