import { Component, type ReactNode } from "react";
import { TarnpoolNavigatorTab } from "../../app";
import { AdministrationPageBody } from "../../app/admin-pages/administration-page-body";
import {
  AdministrationPageFrame,
  AdministrationPageHeading,
} from "../../app/admin-pages/page-frame";
import { Lifetime } from "../../base";
import { Assets, Button, Divider, Icon, Tabview, Toolbar } from "../../controls";
import type { ToolbarItems } from "../../main/documents/open-document";
import { requisitions } from "../../messaging";
import { LoadTab } from "../loading/load-tab";
import { newFile, pathOf } from "../storage/upload";
import { UploadTab, uploadDialogId } from "../storage/upload-tab";
import { TablesTab } from "../tables/tables-tab";
import { Overview } from "./overview";
import { ensurePrivileges } from "./privileges";
import type { TarnpoolState } from "./tarnpool-state";
import "./tarnpool.css";

interface TarnpoolPageProperties {
  state: TarnpoolState;
  toolbar: Pick<ToolbarItems, "navigation" | "auxiliary">;
}

const tabs = [
  {
    id: TarnpoolNavigatorTab.Overview,
    caption: "Overview",
    tooltip: "Tarnpool Navigator Overview",
    Content: Overview,
  },
  {
    id: TarnpoolNavigatorTab.Upload,
    caption: "Upload to Object Storage",
    tooltip: "Upload local files to Object Storage",
    Content: UploadTab,
  },
  {
    id: TarnpoolNavigatorTab.Load,
    caption: "Load into Tarnpool",
    tooltip: "Load from Object Storage into Tarnpool",
    Content: LoadTab,
  },
  {
    id: TarnpoolNavigatorTab.Manage,
    caption: "Tarnpool Tables",
    tooltip: "Tarnpool Tables and Loading Tasks",
    Content: TablesTab,
  },
];

/** Takes documents into the analytics engine: up to the object storage, then into tables. */
export class TarnpoolPage extends Component<TarnpoolPageProperties> {
  private readonly lifetime = new Lifetime();

  override componentDidMount(): void {
    const { state } = this.props;
    this.lifetime.own(
      state.subscribe(() => this.forceUpdate()),
      () => state.status.end(),
      requisitions.register("selectFile", async ({ file, resourceId }) => {
        if (resourceId !== uploadDialogId) return false;
        const files = file.map(({ path }) => newFile(pathOf(path)));
        state.change({ files: [...state.view.files, ...files] });
        return true;
      }),
    );
    state.status.begin();
    void state.readMissing();
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { state, toolbar } = this.props;
    return (
      <AdministrationPageFrame className="tarnpoolNavigatorHost">
        <AdministrationPageHeading
          icon={Assets.tarnpool.navigatorIcon}
          heading="Vantor Tarnpool Navigator"
        />
        <AdministrationPageBody>
          <Toolbar dropShadow={false}>
            {toolbar.navigation}
            {toolbar.navigation.length > 0 && <Divider vertical thickness={1} />}
            <Button
              appearance="flat"
              data-tooltip="Assign the required privileges to a Ostra user"
              onClick={() => void ensurePrivileges(state.backend)}
            >
              <Icon src={Assets.misc.ensurePrivilegesIcon} data-tooltip="inherit" />
              Assign Privileges
            </Button>
            <span className="expander" />
            {toolbar.auxiliary}
          </Toolbar>
          <Tabview
            stretchTabs
            selectedId={state.view.tab}
            onSelectTab={(id) => state.showTab(id as TarnpoolNavigatorTab)}
            pages={tabs.map(({ Content, ...tab }) => ({
              ...tab,
              content: state.view.tab === tab.id && <Content state={state} />,
            }))}
          />
        </AdministrationPageBody>
      </AdministrationPageFrame>
    );
  }
}
