import { Component, createRef, type MouseEvent, type ReactNode } from "react";
import { ComponentPlacement, NotificationType, StatusBarAlignment } from "../../base";
import { Button } from "../button";
import { ConfirmDialog } from "../dialogs/confirm-dialog";
import { IconGlyph } from "../icon-glyph";
import { Label } from "../label";
import { NotificationCenter } from "../notification-center";
import { Menu, MenuItem } from "../popups/menu";
import { Popup } from "../popups/popup";
import { TooltipProvider } from "../popups/tooltip-provider";
import { ProgressIndicator } from "../progress-indicator";
import { SplitButton } from "../split-button";
import { StatusBar } from "../status-bar";
import { Specimen } from "./gallery";

export const title = "What floats and moves";

export class Section extends Component {
  override state = { lastAnswer: "" };

  private readonly confirmRef = createRef<ConfirmDialog>();
  private readonly menuRef = createRef<Menu>();
  private readonly notificationsRef = createRef<NotificationCenter>();

  override componentDidMount(): void {
    StatusBar.createStatusBarItem({ text: "$(loading~spin) Loading schemas", priority: 5 });
    StatusBar.createStatusBarItem({
      text: "$(gear) Ln 3, Col 14",
      command: "nothing",
      alignment: StatusBarAlignment.Right,
      priority: 10,
    });
  }

  override render(): ReactNode {
    return (
      <>
        <Specimen title="Confirm dialog">
          <Button id="confirm" caption="Delete…" onClick={this.confirm} />
          <Label caption={this.state.lastAnswer} />
          <ConfirmDialog
            ref={this.confirmRef}
            id="confirmDialog"
            onClose={(closure, values) =>
              this.setState({ lastAnswer: `${closure} ${JSON.stringify(values)}` })
            }
          />
        </Specimen>
        <Specimen title="Menu">
          <Button id="menu" caption="Menu" onClick={this.openMenu} />
          <Menu
            ref={this.menuRef}
            id="objectMenu"
            placement={ComponentPlacement.BottomLeft}
            onItemClick={({ command }) => this.setState({ lastAnswer: command?.command })}
            isItemDisabled={({ id }) => id === "paste"}
          >
            <MenuItem
              id="copy"
              icon={IconGlyph.Copy}
              command={{ title: "Copy Name", command: "copy" }}
              altCommand={{ title: "Copy Create Statement", command: "copyCreate" }}
            />
            <MenuItem id="paste" command={{ title: "Paste", command: "paste" }} />
            <MenuItem command={{ title: "-", command: "" }} />
            <MenuItem id="sort" checked command={{ title: "Sort by Name", command: "sort" }} />
            <MenuItem id="more" command={{ title: "Show Data in", command: "" }}>
              <MenuItem command={{ title: "Notebook", command: "notebook" }} />
              <MenuItem command={{ title: "Script", command: "script" }} />
              <MenuItem command={{ title: "New Window", command: "" }}>
                <MenuItem command={{ title: "Left", command: "left" }} />
                <MenuItem command={{ title: "Right", command: "right" }} />
              </MenuItem>
            </MenuItem>
          </Menu>
        </Specimen>
        <Specimen title="Split button">
          {[true, false].map((isDefault) => (
            <SplitButton
              key={`${isDefault}`}
              id={isDefault ? "run" : "runOther"}
              isDefault={isDefault}
              caption="Run"
              menu={runMenu}
              onClick={() => this.setState({ lastAnswer: "run" })}
            />
          ))}
          <SplitButton caption="Run" isDefault disabled menu={runMenu} />
        </Specimen>
        <Specimen title="Pop-up">
          {Object.values(ComponentPlacement).map((placement) => (
            <PopupSpecimen key={placement} placement={placement} />
          ))}
        </Specimen>
        <Specimen title="Notification">
          {Object.values(NotificationType)
            .filter((type) => typeof type === "number")
            .map((type) => (
              <Button
                key={type}
                id={`notify${type}`}
                caption={NotificationType[type]}
                onClick={() => this.notify(type)}
              />
            ))}
        </Specimen>
        <Specimen title="Tooltip">
          <Label id="tooltip" data-tooltip="Says what the button does" caption="With a tooltip" />
          <Label id="cutOff" caption="A text that has no room here" style={{ width: 100 }} />
          <Label
            id="cutOffJson"
            {...{ "data-tooltip-lang": "json" }}
            caption='{"id": 12345678901234567890, "tags": ["a", "b"]}'
            style={{ width: 100 }}
          />
        </Specimen>
        <Specimen title="Progress">
          <ProgressIndicator />
          <ProgressIndicator position={65} indicatorWidth={40} indicatorHeight={40} stroke={4} />
          <ProgressIndicator linear position={25} indicatorWidth={200} indicatorHeight={6} />
          <ProgressIndicator linear indicatorWidth={200} indicatorHeight={6} />
        </Specimen>
        <StatusBar />
        <NotificationCenter ref={this.notificationsRef} />
        <TooltipProvider showDelay={200} />
      </>
    );
  }

  private confirm = (): void =>
    this.confirmRef.current?.show(
      "Delete the schema shop with all its 23 tables?",
      { accept: "&Delete", refuse: "Cancel", alternative: "Export first", default: "Cancel" },
      "Delete Schema",
      ["The server keeps no copy."],
      {},
      "dontAsk",
      "Don't ask again",
    );

  private openMenu = (event: MouseEvent): void => {
    const isKey = event.type === "keydown";
    this.menuRef.current?.open(event.currentTarget.getBoundingClientRect(), isKey);
  };

  private notify = async (type: NotificationType): Promise<void> => {
    const answer = await this.notificationsRef.current?.showNotification({
      type,
      text: [
        "The script was saved.",
        "The server is slow to answer. It may be busy with a long transaction of another session.",
        "Access denied for user 'ada'@'localhost'.",
      ][type],
      items: type === NotificationType.Warning ? ["Wait", "Cancel Query"] : undefined,
    });
    this.setState({ lastAnswer: `${answer}` });
  };
}

const runMenu = (
  <Menu>
    <MenuItem command={{ title: "Run Statement at Caret", command: "caret" }} />
    <MenuItem command={{ title: "Run and Print as Text", command: "text" }} />
  </Menu>
);

class PopupSpecimen extends Component<{ placement: ComponentPlacement }> {
  private readonly popupRef = createRef<Popup>();

  override render(): ReactNode {
    const { placement } = this.props;

    return (
      <>
        <Button
          id={placement}
          caption={placement}
          onClick={(event) =>
            this.popupRef.current?.open(event.currentTarget.getBoundingClientRect())
          }
        />
        <Popup ref={this.popupRef} placement={placement} header={<Label heading caption="Hello" />}>
          <Label caption="It points at its button." />
        </Popup>
      </>
    );
  }
}
