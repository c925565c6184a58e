import { Component, createRef, type ReactNode } from "react";
import { Lifetime } from "../../base";
import { Label } from "../../controls";
import { requisitions } from "../../messaging";
import { SettingCell } from "./setting-cell";
import { Settings } from "./settings";
import { collectSettingsValues } from "./settings-filter";
import type { SettingCategory } from "./settings-registry";

interface SettingsEditorListProperties {
  settingsTree: SettingCategory[];
  /** Another category has come to the top. */
  onListScroll(categoryId: string): void;
}

/** All settings in one list, below the titles of their categories. */
export class SettingsEditorList extends Component<SettingsEditorListProperties> {
  private readonly lifetime = new Lifetime();
  private readonly listRef = createRef<HTMLDivElement>();

  /** Where the list was scrolled to by itself, which is not the user's doing. */
  private expectedPosition = 0;
  private topCategory?: string;
  private saveTimer?: ReturnType<typeof setTimeout>;

  override componentDidMount(): void {
    this.lifetime.own(requisitions.register("settingsChanged", this.settingsChanged));
  }

  /** A save that is due goes on without the page. */
  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  scrollToId(id: string): void {
    const list = this.listRef.current;
    const row = list?.querySelector<HTMLElement>(`[id="${CSS.escape(id)}"]`);
    if (!list || !row) return;
    list.scrollTop = row.offsetTop - list.offsetTop;
    this.expectedPosition = list.scrollTop;
    this.topCategory = id;
  }

  override render(): ReactNode {
    return (
      <div ref={this.listRef} id="settingsValueList" onScroll={this.handleScroll}>
        {collectSettingsValues(this.props.settingsTree).map(({ category, value }) =>
          value ? (
            <SettingCell key={value.id} setting={value} />
          ) : (
            <header key={category.id} id={category.id} className="settingsListCell">
              <Label className="settingTitle" caption={category.title} />
            </header>
          ),
        )}
      </div>
    );
  }

  private settingsChanged = async (): Promise<boolean> => {
    this.forceUpdate();
    clearTimeout(this.saveTimer);
    this.saveTimer = setTimeout(() => void Settings.saveSettings(), 1000);
    return true;
  };

  private handleScroll = (): void => {
    const list = this.listRef.current;
    if (!list || list.scrollTop === this.expectedPosition) return;
    this.expectedPosition = -1;
    const categories = [...list.querySelectorAll("header")];
    const isAbove = ({ offsetTop }: HTMLElement) =>
      offsetTop - list.offsetTop <= list.scrollTop + 1;
    const top = categories.findLast(isAbove)?.id;
    if (top === undefined || top === this.topCategory) return;
    this.topCategory = top;
    this.props.onListScroll(top);
  };
}
