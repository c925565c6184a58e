import { Component, type ContextType, createRef, type ReactNode, type RefObject } from "react";
import { DocumentContext } from "../../app";
import { isEnabled, runCommand } from "../../app/commands/commands";
import { isDesktopHost, isEmbedded, sleep } from "../../base";
import { Accordion, type AccordionSection, Assets, IconGlyph } from "../../controls";
import type { CdmEntry, TreeCommands } from "../connections/tree/cdm-entry";
import type { ConnectionEntryImpl } from "../connections/tree/connection-entry";
import type { ConnectionPage } from "../documents/open-document";
import type {
  CatalogueAction,
  Feature,
  PageCommands,
  SectionProperties,
  SideBarSection,
} from "../feature";
import {
  type SideBarSectionState,
  type SideBarState,
  sectionState,
  sideBarMode,
  withSectionStates,
} from "./modes";
import "./side-bar.css";

interface SideBarProperties {
  features: readonly Feature[];
  commands: TreeCommands;
  pageCommands: PageCommands;
  /** The kind of workspace that is shown. */
  workspace: Parameters<typeof sideBarMode>[0];
  connection?: ConnectionEntryImpl;
  page?: ConnectionPage;
  shownDocument?: string;
  /** How the sections stand. The owner keeps it, since the side bar can be closed. */
  state: SideBarState;
  onStateChange(state: SideBarState): void;
  /** An entry that opens a page of its own was chosen. */
  onUse(entry: CdmEntry): unknown;
}

/** Work that is done sooner needs no bar. */
const progressDelay = 200;

/** The pane beside the documents: a section for each thing that one can look into. */
export class SideBar extends Component<SideBarProperties> {
  static override contextType = DocumentContext;
  declare context: ContextType<typeof DocumentContext>;

  private readonly sections = this.props.features.flatMap(({ sections = [] }) => sections);
  private readonly sectionRefs = new Map(
    this.sections.map(({ id }) => [id, createRef<AccordionSection>()]),
  );
  private readonly trackers = new Map(
    this.sections.map(({ id }) => [id, trackerOf(this.sectionRefs.get(id)!)]),
  );

  override render(): ReactNode {
    const { connection } = this.props;
    const shown = this.sections.filter(
      ({ isOffered, modes }) =>
        (modes?.includes(this.mode) ?? true) && (isOffered?.(connection) ?? true),
    );
    const isFilled = shown.some((section) => section.stretch && this.stateOf(section).expanded);
    return (
      <Accordion
        id="documentSideBar"
        caption={isDesktopHost() ? undefined : isEmbedded() ? "OSTRA DAVENLOFT" : "OSTRA VURAR AVO"}
        actions={
          isDesktopHost()
            ? undefined
            : [{ icon: IconGlyph.KebabHorizontal, tooltip: "More Actions", choices: moreActions }]
        }
        sections={shown.map((section) => this.describe(section, !isFilled))}
        onSectionExpand={(_props, id, expanded) => this.change({ [id]: { expanded } })}
        onSectionAction={({ command }) => {
          for (const { actions, id } of shown) {
            const action = actions?.find((each) => each.id === command);
            if (!action) continue;
            const redraw = () => this.forceUpdate();
            void this.trackers.get(id)!(runCommand(action, connection)).then(redraw);
          }
          const ofAll = this.props.commands.get(command);
          if (ofAll) void runCommand(ofAll, this.context!.connectionsDataModel.rootGroup);
        }}
        onSectionResize={(_props, panes) =>
          this.change(Object.fromEntries(panes.map(({ currentSize: size, id }) => [id, { size }])))
        }
      />
    );
  }

  private get mode() {
    return sideBarMode(this.props.workspace, isDesktopHost());
  }

  private stateOf({ id, isClosedAtFirst = false }: SideBarSection) {
    return { expanded: !isClosedAtFirst, ...sectionState(this.props.state, this.mode, id) };
  }

  /** With `hasRoom`, no section that stretches is open. */
  private describe(description: SideBarSection, hasRoom: boolean) {
    const { actions = [], catalogueActions = [], content: Content, ...section } = description;
    const { id, initialSize, maxSize } = section;
    const { expanded, size } = this.stateOf(description);
    const { commands, connection, onUse, page, pageCommands, shownDocument } = this.props;
    return {
      minSize: 100,
      resizable: true,
      ...section,
      stretch: section.stretch ?? (hasRoom && maxSize === undefined),
      ref: this.sectionRefs.get(id),
      expanded,
      initialSize: size ?? initialSize,
      actions: [
        ...actions.map((action) => ({
          ...buttonOf([action.title, action.id, action.icon ?? ""]),
          disabled: !isEnabled(action, connection),
        })),
        ...catalogueActions.map(buttonOf),
      ],
      content: expanded && (
        <Content
          connection={connection}
          page={page}
          shownDocument={shownDocument}
          commands={commands}
          pageCommands={pageCommands}
          track={this.trackers.get(id)!}
          onUse={onUse}
        />
      ),
    };
  }

  private change(changes: Readonly<Record<string, SideBarSectionState>>): void {
    this.props.onStateChange(withSectionStates(this.props.state, this.mode, changes));
  }
}

const buttonOf = ([title, command, icon]: CatalogueAction) => ({
  icon,
  command: { command, title, tooltip: title },
});

/** In a browser no menu of the window offers these. */
const moreActions = [
  buttonOf([
    "Import Ostra Davenloft Connections",
    "vyr.importDavenloftConnections",
    Assets.toolbar.importIcon,
  ]),
  buttonOf(["Log Out", "vyr.logOut", IconGlyph.Account]),
  buttonOf(["File Bug Report", "vyr.fileBugReport", IconGlyph.Bug]),
];

/** Shows the bar of a section while anything in it takes its time. */
function trackerOf(section: RefObject<AccordionSection | null>): SectionProperties["track"] {
  let running = 0;
  const show = () => {
    if (section.current) section.current.showProgress = running > 0;
  };
  return async (work) => {
    running++;
    void sleep(progressDelay).then(show);
    try {
      return await work;
    } finally {
      running--;
      if (running === 0) show();
    }
  };
}
