import { Component, type ReactNode } from "react";
import { type End, Lifetime } from "../../base";
import { requisitions } from "../../messaging";
import type { KaloAuthDialog } from "./kalo-auth-dialog";

/** The place of the login for REST services. Its code comes with the first request. */
export class LoginDialog extends Component<{}, { Dialog?: typeof KaloAuthDialog }> {
  override state: { Dialog?: typeof KaloAuthDialog } = {};

  private readonly lifetime = new Lifetime();

  override componentDidMount(): void {
    const end: End = requisitions.register("requestKaloAuthentication", async (request) => {
      // From now on the dialog itself answers.
      end();
      const { KaloAuthDialog: Dialog } = await import("./kalo-auth-dialog");
      await new Promise<void>((drawn) => this.setState({ Dialog }, drawn));
      return requisitions.execute("requestKaloAuthentication", request);
    });
    this.lifetime.own(end);
  }

  override componentWillUnmount(): void {
    this.lifetime.end();
  }

  override render(): ReactNode {
    const { Dialog } = this.state;
    return Dialog && <Dialog />;
  }
}
