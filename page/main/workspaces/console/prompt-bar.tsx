import { Component, createRef, type MouseEvent, type ReactNode } from "react";
import { runTask } from "../../../app/tasks/tasks";
import { ComponentPlacement } from "../../../base";
import { Breadcrumb, Button, Icon, IconGlyph, Label, Menu, MenuItem } from "../../../controls";
import type { PromptDescriptor } from "./console-work";
import "./console.css";

interface PromptBarProperties {
  prompt?: PromptDescriptor;
  getSchemas(): Promise<string[]>;
  onSelectSchema(name: string): void;
}

/** Where a console is connected to, with a menu to change the schema. */
export class PromptBar extends Component<PromptBarProperties, { schemas: string[] }> {
  override state = { schemas: [] as string[] };
  private readonly menuRef = createRef<Menu>();

  override render(): ReactNode {
    const { onSelectSchema, prompt } = this.props;
    return (
      <div className="consolePrompt">
        <Breadcrumb>{prompt && this.renderPlace(prompt)}</Breadcrumb>
        <Menu
          ref={this.menuRef}
          placement={ComponentPlacement.BottomLeft}
          onItemClick={({ command }) => {
            if (command) onSelectSchema(command.title);
            return true;
          }}
        >
          {this.state.schemas.map((name) => (
            <MenuItem key={name} command={{ title: name, command: name }} />
          ))}
        </Menu>
      </div>
    );
  }

  private renderPlace(prompt: PromptDescriptor): ReactNode {
    if (!prompt.host && !prompt.socket) {
      const tooltip = "The session is not connected to a Ostra server";
      return <Label caption="not connected" data-tooltip={tooltip} />;
    }
    return (
      <>
        <Label data-tooltip={descriptionOf(prompt)}>
          <Icon src={IconGlyph.Server} data-tooltip="inherit" />
          {addressOf(prompt)}
          {prompt.ssl === "SSL" && <Icon src={IconGlyph.Lock} data-tooltip="inherit" />}
        </Label>
        <Button appearance="flat" aria-haspopup="menu" onClick={this.openSchemas}>
          <Icon src={IconGlyph.Database} />
          {prompt.schema || "no schema selected"}
        </Button>
      </>
    );
  }

  private readonly openSchemas = async (event: MouseEvent | React.KeyboardEvent): Promise<void> => {
    event.stopPropagation();
    const anchor = event.currentTarget.getBoundingClientRect();
    const schemas = await runTask("The schemas could not be listed", this.props.getSchemas);
    if (!schemas) return;
    this.setState({ schemas }, () => this.menuRef.current?.open(anchor, false));
  };
}

export function addressOf({ host, port, session, socket }: PromptDescriptor): string {
  const place = `${socket ? "localhost" : host}${port ? `:${port}` : ""}`;
  return session === "x" ? `${place}+` : place;
}

function descriptionOf({ host, port, session, ssl }: PromptDescriptor): string {
  const protocol = `, using the ${session === "x" ? "X" : "classic"} protocol`;
  const encryption = ssl === "SSL" ? " (encrypted)" : "";
  return `Connection to server ${host ?? "localhost"}${port ? ` at port ${port}` : ""}${protocol}${encryption}`;
}
