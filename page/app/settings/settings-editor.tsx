import { Component, createRef, type ReactNode } from "react";
import { CheckState, SelectionType } from "../../base";
import {
  Button,
  Checkbox,
  Container,
  Icon,
  IconGlyph,
  Label,
  Orientation,
  type RowComponent,
  Search,
  TreeGrid,
} from "../../controls";
import { SettingsEditorList } from "./settings-editor-list";
import { filterSettingsTree } from "./settings-filter";
import { type SettingCategory, settingsRegistry } from "./settings-registry";
import "./settings-editor.css";

interface SettingsEditorState {
  searchText: string;
  showAdvancedSettings: boolean;
  filteredTree: SettingCategory[];
  /** How many settings match; -1 while nothing is searched. */
  foundEntries: number;
}

/** Lets the user find and change settings: a tree of categories beside one list of everything. */
export class SettingsEditor extends Component<{ onBack(): void }, SettingsEditorState> {
  override state: SettingsEditorState = {
    searchText: "",
    showAdvancedSettings: false,
    ...SettingsEditor.filter("", false),
  };

  private readonly treeRef = createRef<TreeGrid>();
  private readonly listRef = createRef<SettingsEditorList>();
  private filterTimer?: ReturnType<typeof setTimeout>;
  /** Tree and list follow each other: neither shall answer to what it caused itself. */
  private isFollowing = false;

  override componentWillUnmount(): void {
    clearTimeout(this.filterTimer);
  }

  override render(): ReactNode {
    const { filteredTree, foundEntries, searchText, showAdvancedSettings } = this.state;
    const isSearching = foundEntries >= 0;

    return (
      <Container id="settingsHost" orientation={Orientation.TopDown} fixedScrollbars={false}>
        <Container id="optionsHost" fixedScrollbars={false}>
          <Search
            autoFocus
            placeholder="Search settings"
            leadingIcon={IconGlyph.Search}
            buttons={{ clearAll: true, hideClearAllWhenEmpty: true }}
            result={isSearching ? `${foundEntries} Settings Found` : undefined}
            values={{ value: searchText }}
            onChange={(_event, _props, { value }) => this.changeFilter({ searchText: value })}
          />
          <Checkbox
            id="advancedSettings"
            caption="Show Advanced Settings"
            checkState={showAdvancedSettings ? CheckState.Checked : CheckState.Unchecked}
            onChange={(state) =>
              this.changeFilter({ showAdvancedSettings: state === CheckState.Checked })
            }
          />
        </Container>
        <Container id="settingsTreeHost" fixedScrollbars={false}>
          <Container
            id="settingsSectionListHost"
            orientation={Orientation.TopDown}
            fixedScrollbars={false}
          >
            <Button id="settingsBackButton" appearance="flat" onClick={() => this.props.onBack()}>
              <Icon src={IconGlyph.ArrowLeft} />
              <Label caption="Back" />
            </Button>
            <TreeGrid
              aria-label="Settings"
              ref={this.treeRef}
              id="settingsTree"
              columns={[{ title: "", field: "title" }]}
              tableData={filteredTree}
              options={{
                treeColumn: "title",
                showHeader: false,
                selectionType: SelectionType.Single,
                layout: "fitColumns",
                expandedLevels: isSearching ? [true, true] : undefined,
              }}
              onRowSelected={this.handleCategorySelected}
            />
          </Container>
          <SettingsEditorList
            ref={this.listRef}
            settingsTree={filteredTree}
            onListScroll={this.handleListScroll}
          />
        </Container>
      </Container>
    );
  }

  private static filter(searchText: string, showAdvanced: boolean) {
    const { categories, count } = filterSettingsTree(settingsRegistry.children ?? [], {
      searchText,
      showAdvanced,
    });
    return { filteredTree: categories, foundEntries: searchText === "" ? -1 : count };
  }

  private changeFilter(
    change: Partial<Pick<SettingsEditorState, "searchText" | "showAdvancedSettings">>,
  ): void {
    this.setState(change as SettingsEditorState);
    clearTimeout(this.filterTimer);
    this.filterTimer = setTimeout(() => {
      const { searchText, showAdvancedSettings } = this.state;
      this.setState(SettingsEditor.filter(searchText, showAdvancedSettings));
    }, 200);
  }

  private handleCategorySelected = (row: RowComponent): void => {
    if (!this.isFollowing) this.listRef.current?.scrollToId(row.getData().id);
  };

  /** Marks the category that the user has scrolled to, in an open branch. */
  private handleListScroll = (categoryId: string): void => {
    const tree = this.treeRef.current;
    if (!tree) return;
    this.isFollowing = true;
    for (const row of tree.getSelectedRows()) {
      const branch = row.getTreeParent() || row;
      if (!categoryId.startsWith(branch.getData().id)) branch.treeCollapse();
      row.deselect();
    }
    const parentId = categoryId.split(".").slice(0, -1).join(".");
    if (parentId) tree.getRow(parentId)?.treeExpand();
    const row = tree.getRow(categoryId);
    row?.select();
    row?.getElement().scrollIntoView({ block: "nearest" });
    this.isFollowing = false;
  };
}
