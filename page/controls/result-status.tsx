import type { ReactNode } from "react";
import { MessageType } from "../base";
import { announce } from "./announce";
import { ComponentBase, type ComponentProperties } from "./component-base";
import { Container } from "./container";
import { Label, Message } from "./label";
import { ContentAlignment } from "./layout";
import "./result-status.css";

/** What a result, or the lack of one, has to say. */
export interface StatusInfo {
  type?: MessageType;
  text: string;
}

export interface ResultStatusProperties extends ComponentProperties {
  statusInfo: StatusInfo;
  statusTextPosition?: "left" | "right";
}

/** The line with the status of a result, and its toolbar as children. */
export class ResultStatus extends ComponentBase<ResultStatusProperties> {
  constructor(props: ResultStatusProperties) {
    super(props);

    this.addHandledProperties("statusInfo", "statusTextPosition");
  }

  override componentDidUpdate({ statusInfo }: ResultStatusProperties): void {
    if (statusInfo.text !== this.props.statusInfo.text) announce(this.props.statusInfo.text);
  }

  override render(): ReactNode {
    const { children, statusInfo, statusTextPosition = "left" } = this.props;
    const { text, type } = statusInfo;
    if (!text && !children) return null;

    const status =
      type === undefined || type === MessageType.Response ? (
        <Label className="ellipsis" caption={text} />
      ) : (
        <Message type={type}>{text}</Message>
      );

    return (
      <Container
        className={this.getEffectiveClassNames(["resultStatus"])}
        crossAlignment={ContentAlignment.Center}
        fixedScrollbars={false}
        {...this.unhandledProperties}
      >
        {statusTextPosition === "left" && status}
        {type === undefined && children}
        {statusTextPosition === "right" && status}
      </Container>
    );
  }
}
