/*
 * Renders tabs, split panes, an accordion and a number of small controls with sample data. Most of
 * them are controlled: a handler stores what the control reports in the section's state, and the
 * next render passes it back. Pane and accordion sizes share one record keyed by id, filled by
 * keepSizes and read by the two builder methods for the initial sizes. The accordion's progress
 * display and the guided tour are driven through refs instead of the state.
 */
import { Component, createRef, type ReactNode } from "react";
import { CheckState, TabPosition } from "../../base";
import { Accordion } from "../accordion";
import type { AccordionSection } from "../accordion-section";
import { AnimatedProgressIndicator } from "../animated-progress-indicator";
import { Assets } from "../assets";
import { Breadcrumb } from "../breadcrumb";
import { Button } from "../button";
import { CopyButton } from "../copy-button";
import { IconGlyph } from "../icon-glyph";
import { JsonView } from "../json-view";
import { Radiobutton } from "../radio-button";
import type { PaneRecord } from "../split-container";
import { SplitContainer } from "../split-container";
import { Tabview, type TabviewPage } from "../tabview";
import { Toggle } from "../toggle";
import { UIExplainer } from "../ui-explainer";
import { Specimen } from "./gallery";

export const title = "Panes, tabs and small controls";

/**
 * Shared by several specimens, which spread it and override single entries, such as the width of
 * 320 for the second tab view. Change a copy, not this object.
 */
const frame = { width: 560, height: 160, border: "1px solid var(--panel-border)" };
const text = (content: string) => <div style={{ padding: 12 }}>{content}</div>;

/**
 * Hides the global document within this module. The id is a bigint because it lies above
 * 9007199254740991, the largest integer up to which a number is exact; as a number it would be
 * rounded. The other entries cover quotes, an address, arrays, nesting, null and an empty object.
 */
const document = {
  customer_id: 12345678901234567890n,
  name: 'Anna "the first" Berg',
  home: "https://example.com/anna",
  tags: ["mathematics", "engines"],
  works: [{ title: "Notes", year: 1843, ready: true, rating: null }],
  empty: {},
};

export class Section extends Component {
  /**
   * The ids tie this state together: selectedTab names an entry of pages, while sizes and expanded
   * are looked up by pane or section id. The casts to records allow ids that are not listed at the
   * start. Every page can be closed except "product", so the tab view keeps at least that one.
   */
  override state = {
    selectedTab: "product",
    pages: [
      "product",
      "customer",
      "a_table_with_a_rather_long_name",
      "order",
      "invoice",
      "supplier",
    ].map(
      (id): TabviewPage => ({
        id,
        caption: id,
        icon: Assets.db.tableIcon,
        tooltip: `Table ${id}`,
        content: text(`The rows of ${id}`),
        canClose: id !== "product",
      }),
    ),
    sizes: { left: 160, bottom: 60 } as Record<string, number>,
    expanded: { editors: true, connections: true, cloud: false } as Record<string, boolean>,
    isOn: true,
    choice: "table",
    path: [3, 7, 9],
  };

  private readonly explainerRef = createRef<UIExplainer>();
  /**
   * Attached to the "connections" section alone, by the section method below.
   */
  private readonly sectionRef = createRef<AccordionSection>();
  /**
   * The tour steps receive these ref objects, not the elements, because the elements do not exist
   * yet while the steps are being built in the first render.
   */
  private readonly firstTarget = createRef<HTMLDivElement>();
  private readonly secondTarget = createRef<HTMLDivElement>();

  override render(): ReactNode {
    // The handlers below close over these values, so they work with the state of the render that
    // created them. The breadcrumb lists folders 3, 7 and 9 whatever the path is, and marks the
    // one that ends it: [3, 7, 9] selects Folder 9, and a reported path of [3, 7] selects Folder
    // 7. An empty path selects none.
    const { choice, isOn, pages, path, selectedTab } = this.state;

    return (
      <>
        <Specimen title="Tab view">
          <Tabview
            id="tabs"
            style={frame}
            pages={pages}
            selectedId={selectedTab}
            stretchTabs={false}
            tabBorderWidth={1}
            contentSeparatorWidth={1}
            canReorderTabs
            auxillary={<Button imageOnly data-tooltip="New" caption="+" />}
            onSelectTab={(id) => this.setState({ selectedTab: id })}
            onMoveTab={() => this.forceUpdate()}
            closeTabs={async (ids) => {
              // Keeps the order of the remaining pages. Closing "order" and "invoice" leaves
              // product, customer, the long-named table and supplier.
              const open = pages.filter((page) => !ids.includes(page.id));
              // Takes the ids that remain, the current selection and the closed ids, and yields
              // the selection to use afterwards.
              const next = Tabview.getSelectedPageId(
                open.map((page) => page.id),
                selectedTab,
                ids,
              );
              // Both values are set together, so no render combines the shortened list with the
              // old selection.
              this.setState({ pages: open, selectedTab: next });
            }}
          />
          <Tabview
            style={{ ...frame, width: 320 }}
            tabPosition={TabPosition.Left}
            pages={pages.slice(0, 3)}
            selectedId={selectedTab}
            onSelectTab={(id) => this.setState({ selectedTab: id })}
          />
        </Specimen>
        <Specimen title="Split container">
          <div style={frame}>
            <SplitContainer
              id="split"
              panes={[
                this.pane("left", { minSize: 80, resizable: true }),
                {
                  id: "middle",
                  stretch: true,
                  minSize: 120,
                  resizable: true,
                  content: text("Middle"),
                },
                this.pane("right", { minSize: 60 }),
              ]}
              onPaneResized={this.keepSizes}
            />
          </div>
        </Specimen>
        <Specimen title="Accordion">
          <div style={{ ...frame, width: 280, height: 320 }}>
            <Accordion
              id="sidebar"
              caption="Database connections"
              actions={[{ icon: IconGlyph.Refresh, command: command("refresh", "Refresh") }]}
              sections={["editors", "connections", "cloud"].map((id) => this.section(id))}
              onSectionExpand={(_props, id, expand) =>
                this.setState({ expanded: { ...this.state.expanded, [id]: expand } })
              }
              onSectionAction={({ command: name }) => {
                // Reacts to the name given to the accordion's own action. The "add" and "collapse"
                // commands of the sections have no effect here.
                if (name === "refresh" && this.sectionRef.current) {
                  // Set on the component instance, so this flag is not part of the state and has
                  // to be read back from the instance to be flipped.
                  this.sectionRef.current.showProgress = !this.sectionRef.current.showProgress;
                }
              }}
              onSectionResize={(_props, panes) => this.keepSizes(panes)}
            />
          </div>
        </Specimen>
        <Specimen title="Switches and choices">
          <Toggle
            id="toggle"
            caption="Encrypt the connection"
            checkState={isOn ? CheckState.Checked : CheckState.Unchecked}
            onChange={() => this.setState({ isOn: !isOn })}
          />
          <Toggle caption="Disabled" disabled />
          <Toggle caption="Square" round={false} checkState={CheckState.Checked} />
          {["table", "view"].map((name) => (
            <Radiobutton
              key={name}
              name="kind"
              caption={name}
              checkState={choice === name ? CheckState.Checked : CheckState.Unchecked}
              onChange={() => this.setState({ choice: name })}
            />
          ))}
          <Radiobutton name="kind" caption="disabled" disabled />
        </Specimen>
        <Specimen title="Breadcrumb">
          <Breadcrumb
            path={[3, 7, 9].map((id) => ({
              id,
              caption: `Folder ${id}`,
              selected: id === path.at(-1),
            }))}
            separator="/"
            showPicker
            onSelect={(ids) => this.setState({ path: ids })}
          />
        </Specimen>
        <Specimen title="Progress">
          {[0, 30, 100].map((progress) => (
            <AnimatedProgressIndicator key={progress} progress={progress} />
          ))}
          <AnimatedProgressIndicator progress={60} active={false} />
        </Specimen>
        <Specimen title="JSON">
          <JsonView json={document} style={{ width: 420 }} />
          <CopyButton value={() => "copied"} />
        </Specimen>
        <Specimen title="Guided tour">
          <div ref={this.firstTarget}>First thing</div>
          <div ref={this.secondTarget}>Second thing</div>
          <Button
            id="startTour"
            caption="Start"
            onClick={() => this.explainerRef.current?.start()}
          />
          <UIExplainer
            ref={this.explainerRef}
            steps={[
              {
                id: "one",
                target: this.firstTarget,
                title: "Here it begins",
                content: "This is the first thing you will meet.",
              },
              { id: "two", target: this.secondTarget, content: "And this comes second." },
            ]}
          />
        </Specimen>
      </>
    );
  }

  /**
   * A remembered size wins over the default: "left" starts with 160, "right" has no entry and gets
   * 120. A stored 0 is kept, since only null and undefined fall back. The options come last and
   * can replace any of the three entries before them.
   */
  private pane(id: string, options: object) {
    return { id, initialSize: this.state.sizes[id] ?? 120, content: text(id), ...options };
  }

  /**
   * Builds the description of one accordion section. "connections" is special in that it stretches
   * and carries the ref for the progress display; "editors" is the one whose items can be closed.
   * Without a remembered size a section starts with 100.
   */
  private section(id: string) {
    return {
      id,
      ref: id === "connections" ? this.sectionRef : undefined,
      caption: id,
      expanded: this.state.expanded[id],
      stretch: id === "connections",
      resizable: true,
      initialSize: this.state.sizes[id] ?? 100,
      minSize: 60,
      actions: [
        { icon: IconGlyph.Add, command: command("add", "Add") },
        {
          icon: IconGlyph.Ellipsis,
          tooltip: "More",
          choices: [{ command: command("collapse", "Collapse All"), icon: IconGlyph.CollapseAll }],
        },
      ],
      content: ["shop", "archive", "a_connection_with_a_long_name"].map((caption) => (
        <Accordion.Item
          key={caption}
          id={caption}
          caption={caption}
          picture={Assets.db.schemaIcon}
          closable={id === "editors"}
          active={caption === "archive"}
        />
      )),
    };
  }

  /**
   * An arrow function in a field, because it is handed to the split container as a bare reference
   * and still needs its own this.
   */
  private keepSizes = (panes: PaneRecord[]): void => {
    // Turns the list into a record by id: a pane "left" with a current size of 200 becomes { left:
    // 200 }.
    const sizes = Object.fromEntries(panes.map((pane) => [pane.id, pane.currentSize]));
    // Merged over the old record, as the split container and the accordion each report just their
    // own panes. Their ids must stay distinct, or one would overwrite the sizes of the other.
    this.setState({ sizes: { ...this.state.sizes, ...sizes } });
  };
}

/**
 * Defined after the class that uses it. This works because it is first called while rendering,
 * when the whole module has been evaluated.
 */
const command = (name: string, caption: string) => ({
  command: name,
  title: caption,
  tooltip: caption,
});
