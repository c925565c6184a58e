import { Component, type ReactNode } from "react";
import { CheckState, MessageType } from "../../base";
import { Assets } from "../assets";
import { Button } from "../button";
import { Checkbox } from "../checkbox";
import { Dropdown } from "../dropdown";
import { DropdownItem } from "../dropdown-item";
import { Icon } from "../icon";
import { IconGlyph } from "../icon-glyph";
import { Input } from "../input";
import { Label, Message } from "../label";
import { type Tag, TagInput } from "../tag-input";
import { Specimen } from "./gallery";

export const title = "Text and input";

export class Section extends Component {
  override state = {
    text: "select * from customer",
    checkState: CheckState.Indeterminate,
    choice: "table",
    choices: new Set(["table", "view"]),
    tags: ["customer", "invoice", "a tag with a rather long name"].map(
      (caption): Tag => ({ id: caption, caption }),
    ),
  };

  override render(): ReactNode {
    const { checkState, choice, choices, tags, text } = this.state;

    return (
      <>
        <Specimen title="Button">
          <Button caption="Execute" isDefault />
          <Button caption="Cancel" />
          <Button caption="Toggled" toggled />
          <Button caption="Flat" appearance="flat" />
          <Button imageOnly data-tooltip="Refresh">
            <Icon src={Assets.toolbar.refreshIcon2} />
          </Button>
          <Button imageOnly toggled>
            <Icon src={IconGlyph.Search} />
          </Button>
          <Button round imageOnly>
            <Icon src={IconGlyph.Add} />
          </Button>
          <Button caption="With icon">
            <Icon src={IconGlyph.Refresh} /> Reload
          </Button>
        </Specimen>
        <Specimen title="Button, disabled">
          <Button caption="Execute" isDefault disabled />
          <Button caption="Cancel" disabled />
          <Button imageOnly disabled>
            <Icon src={IconGlyph.Search} />
          </Button>
        </Specimen>
        <Specimen title="Text field">
          <Input
            id="text"
            value={text}
            style={{ width: 220 }}
            onChange={(_event, props) => this.setState({ text: props.value })}
          />
          <Input placeholder="Host name" style={{ width: 220 }} />
          <Input password value="secret" style={{ width: 220 }} />
          <Input value="Only to read" readOnly style={{ width: 220 }} />
          <Input value="Disabled" disabled style={{ width: 220 }} />
          <Input multiLine multiLineCount={3} placeholder="Several lines" style={{ width: 300 }} />
        </Specimen>
        <Specimen title="Check box">
          <Checkbox
            id="check"
            caption="Follow the owner"
            checkState={checkState}
            onChange={(state) => this.setState({ checkState: state })}
          />
          <Checkbox caption="Unchecked" />
          <Checkbox caption="Checked" checkState={CheckState.Checked} />
          <Checkbox caption="Disabled" disabled />
          <Checkbox caption="Checked, disabled" checkState={CheckState.Checked} disabled />
        </Specimen>
        <Specimen title="Drop-down">
          <Dropdown
            id="choice"
            selection={choice}
            defaultId="view"
            showDescription
            style={{ width: 200 }}
            onSelect={(_final, selection) => this.setState({ choice: [...selection][0] })}
          >
            {objectKinds()}
          </Dropdown>
          <Dropdown
            selection={choices}
            multiSelect
            style={{ width: 260 }}
            onSelect={(_final, selection) => this.setState({ choices: selection })}
          >
            {objectKinds()}
          </Dropdown>
          <Dropdown placeholder="Choose a schema" optional style={{ width: 200 }}>
            {Array.from({ length: 10_000 }, (_, index) => (
              <DropdownItem
                // biome-ignore lint/suspicious/noArrayIndexKey: the list never changes
                key={index}
                id={`schema${index}`}
                caption={`schema_${index}_with_a_long_name`}
              />
            ))}
          </Dropdown>
          <Dropdown selection="table" disabled style={{ width: 120 }}>
            {objectKinds()}
          </Dropdown>
        </Specimen>
        <Specimen title="Tags">
          <TagInput
            tags={tags}
            removable
            style={{ width: 420 }}
            onAdd={(caption) => this.setState({ tags: [...tags, { id: caption, caption }] })}
            onRemove={(id) => this.setState({ tags: tags.filter((tag) => tag.id !== id) })}
          />
          <TagInput tags={[{ id: "drag", caption: "drag me" }]} />
        </Specimen>
        <Specimen title="Label">
          <Label caption="Plain text" />
          <Label caption="Failed" type={MessageType.Error} />
          <Label caption="Slow" type={MessageType.Warning} />
          <Label code caption="code" />
          <Label
            id="ansi"
            language="ansi"
            caption={"\x1b[1;31merror\x1b[0m in \x1b[4mline 3\x1b[0m, \x1b[7mreversed\x1b[0m"}
          />
          <Label
            id="json"
            code
            language="json"
            caption={'{ "answer": 42, "list": [true, null] }'}
          />
          <Label quoted caption="Quoted" />
          <Label heading caption="Heading" />
        </Specimen>
        <Specimen title="Message">
          <Message type={MessageType.Error}>The server refused the password.</Message>
          <Message type={MessageType.Warning}>The connection is not encrypted.</Message>
          <Message type={MessageType.Info}>Ten rows were copied.</Message>
          <Message type={MessageType.Text}>Nothing to say.</Message>
        </Specimen>
      </>
    );
  }
}

function objectKinds(): ReactNode {
  return [
    <DropdownItem
      key="table"
      id="table"
      caption="Table"
      description="Keeps rows."
      picture={<Icon src={Assets.db.tableIcon} />}
    />,
    <DropdownItem
      key="view"
      id="view"
      caption="View"
      description="Shows rows of other tables."
      picture={<Icon src={Assets.db.viewIcon} />}
    />,
    <DropdownItem key="event" id="event" caption="Event" description="Runs at a time." />,
  ];
}
