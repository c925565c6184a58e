import { Component, createRef, type ReactElement, type ReactNode } from "react";
import type { LegacyDiscovery, LegacyImportReport } from "../../../../protocol/legacy-records";
import { errorText, MessageType } from "../../../base";
import { Button, Dialog, Message, ProgressIndicator } from "../../../controls";
import { ActionPageContent, ResultsPage, SummaryPage } from "./action-pages";
import { type ActionPage, type ProjectSelections, pendingPages, summaryLines } from "./discovery";
import { isFailed } from "./import-page";

interface LegacyConfigurationImportWizardProperties {
  discovery: LegacyDiscovery;
  onRunPage(page: ActionPage, selections: ProjectSelections): Promise<LegacyImportReport[]>;
  /** Called once, with true when an import took place. */
  onClose(imported: boolean): void;
}

interface LegacyConfigurationImportWizardState {
  page: ActionPage | "summary" | "nothing" | "results";
  selectedPages: ActionPage[];
  busy: boolean;
  reports: LegacyImportReport[];
  errors: string[];
  selections: ProjectSelections;
}

/** Lets the user choose what to import, imports it, and shows what happened. */
export class LegacyConfigurationImportWizard extends Component<
  LegacyConfigurationImportWizardProperties,
  LegacyConfigurationImportWizardState
> {
  /** What the user decides about. The owner looks again during the import, and finds less then. */
  private readonly discovery = this.props.discovery;
  private readonly actionPages = pendingPages(this.discovery);
  private readonly dialogRef = createRef<Dialog>();
  private readonly pageRef = createRef<HTMLDivElement>();

  override state: LegacyConfigurationImportWizardState = {
    page: this.actionPages[0] ?? "nothing",
    selectedPages: this.actionPages,
    busy: false,
    reports: [],
    errors: [],
    selections: {
      deleteProjectSources: true,
      copyProjectSshKeys: true,
      deleteProjectSshKeys: true,
    },
  };

  override componentDidMount(): void {
    this.dialogRef.current?.open({ closeOnEscape: false, closeOnPortalClick: false });
  }

  /** The dialog keeps what stood at its end in view, but each page is read from its top. */
  override componentDidUpdate(
    _: LegacyConfigurationImportWizardProperties,
    { page }: LegacyConfigurationImportWizardState,
  ): void {
    if (page !== this.state.page) this.pageRef.current?.scrollIntoView({ block: "start" });
  }

  override render(): ReactNode {
    const { busy, errors } = this.state;
    return (
      <Dialog
        ref={this.dialogRef}
        id="legacyConfigurationImportWizard"
        className="legacyImportWizard"
        caption="Configuration Import"
        disabled={busy}
        content={
          <>
            <div ref={this.pageRef}>{this.renderPage()}</div>
            {errors.length > 0 && (
              <Message id="legacyConfigurationImportError" type={MessageType.Error}>
                {errors.length === 1 ? (
                  errors[0]
                ) : (
                  <ul>
                    {errors.map((error) => (
                      <li key={error}>{error}</li>
                    ))}
                  </ul>
                )}
              </Message>
            )}
            {busy && <ProgressIndicator indicatorWidth={36} indicatorHeight={36} stroke={3} />}
          </>
        }
        actions={{ end: this.renderButtons() }}
        onClose={() => this.props.onClose(this.state.page === "results")}
      />
    );
  }

  private renderPage(): ReactNode {
    const { page, reports, selectedPages, selections } = this.state;
    if (page === "nothing") {
      return (
        <section>
          <h2>Nothing to import</h2>
          <p>No configuration import actions were selected.</p>
        </section>
      );
    }
    if (page === "summary") {
      return <SummaryPage lines={this.linesOf(selectedPages)} />;
    }
    if (page === "results") {
      return <ResultsPage reports={reports} sources={this.discovery.projects?.sources ?? []} />;
    }
    return (
      <ActionPageContent
        page={page}
        discovery={this.discovery}
        isIncluded={selectedPages.includes(page)}
        selections={selections}
        onInclude={(isIncluded) => this.include(page, isIncluded)}
        onSelect={(part) =>
          this.setState((state) => ({ selections: { ...state.selections, ...part } }))
        }
      />
    );
  }

  /** From the right edge inwards. */
  private renderButtons(): ReactElement[] {
    const { busy, page } = this.state;
    const button = (name: string, caption: string, onClick: () => void, disabled = false) => (
      <Button
        // The main button stays the same from page to page, and keeps the focus.
        key={["Back", "Cancel"].includes(name) ? name : "main"}
        id={`legacyConfigurationImport${name}`}
        caption={caption}
        isDefault={!["Back", "Cancel"].includes(name)}
        disabled={disabled}
        onClick={onClick}
      />
    );
    if (page === "nothing" || page === "results") {
      return [button("Close", "Close", () => this.dialogRef.current?.close(false))];
    }
    const isFirst = page === this.actionPages[0];
    return [
      page === "summary"
        ? button("Start", "Import", () => void this.import(), busy)
        : button("Next", "Next >", () => this.goOn(page), busy),
      button("Back", "< Back", () => this.goBack(page), busy || isFirst),
      button("Cancel", "Cancel", () => this.dialogRef.current?.close(true), busy),
    ];
  }

  private linesOf(pages: readonly ActionPage[]): string[] {
    return pages.flatMap((page) => summaryLines(page, this.discovery, this.state.selections));
  }

  private include(page: ActionPage, isIncluded: boolean): void {
    this.setState(({ selectedPages }) => ({
      selectedPages: this.actionPages.filter((other) =>
        other === page ? isIncluded : selectedPages.includes(other),
      ),
    }));
  }

  private goOn(page: ActionPage): void {
    const next = this.actionPages[this.actionPages.indexOf(page) + 1];
    const hasWork = this.linesOf(this.state.selectedPages).length > 0;
    this.setState({ page: next ?? (hasWork ? "summary" : "nothing"), errors: [] });
  }

  private goBack(page: ActionPage | "summary"): void {
    const index = page === "summary" ? this.actionPages.length : this.actionPages.indexOf(page);
    this.setState({ page: this.actionPages[index - 1], errors: [] });
  }

  /** A page with failures is the last one: what went wrong may concern the others, too. */
  private async import(): Promise<void> {
    const { selectedPages, selections } = this.state;
    const pages = selectedPages.filter((page) => this.linesOf([page]).length > 0);
    const reports: LegacyImportReport[] = [];
    const errors: string[] = [];
    this.setState({ busy: true, reports, errors });
    try {
      for (const page of pages) {
        const added = await this.props.onRunPage(page, selections);
        reports.push(...added);
        if (added.some(isFailed)) break;
      }
    } catch (error) {
      errors.push(errorText(error));
    }
    this.setState({ page: "results", busy: false, reports, errors });
  }
}
