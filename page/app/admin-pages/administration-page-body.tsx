import type { ReactNode } from "react";
import { ComponentBase } from "../../controls";
import "./administration-page-body.css";

/** The part of an administration page below its heading. */
export class AdministrationPageBody extends ComponentBase {
  override render(): ReactNode {
    return (
      <section
        className={this.getEffectiveClassNames(["administrationPageBody"])}
        {...this.unhandledProperties}
      >
        {this.props.children}
      </section>
    );
  }
}
