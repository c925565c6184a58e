import { type ChangeEvent, Component, type ReactNode } from "react";
import { errorText, HelpLinkList, isEmbedded, MessageType } from "../base";
import { requisitions, ShellInterface, type ShellProfile, webSession } from "../messaging";
import { Assets } from "./assets";
import { Button } from "./button";
import { Container } from "./container";
import { helpLinks } from "./editor-kinds";
import { Grid, GridCell } from "./grid";
import { Icon } from "./icon";
import { Input, type InputProperties } from "./input";
import { Label, Message } from "./label";
import { ContentAlignment, ContentWrap, Orientation } from "./layout";
import "./login-page.css";

declare module "../messaging/hub-events" {
  interface HubEvents {
    userAuthenticated: ShellProfile;
  }
}

interface LoginPageState {
  userName: string;
  password: string;
  errorMessage: string;
}

/** Lets a user log in where the page is served to a browser. */
export class LoginPage extends Component<{}, LoginPageState> {
  override state: LoginPageState = { userName: "", password: "", errorMessage: "" };

  override render(): ReactNode {
    const { errorMessage, password, userName } = this.state;
    const product = isEmbedded() ? "Ostra Davenloft" : "Ostra Vurar AVO";

    return (
      <Container
        id="loginDialog"
        orientation={Orientation.TopDown}
        crossAlignment={ContentAlignment.Center}
      >
        <Icon id="loginDialogPellinaLogo" src={Assets.modules.moduleShellIcon} />
        <Container id="heading" orientation={Orientation.TopDown}>
          <Label id="headingLabel" heading caption="Ostra Shell" />
          <Label id="headingSubLabel" wrap>
            Welcome to the {product}.
            <br />
            Please provide your {product} credentials to log into the shell interface.
          </Label>
        </Container>
        <Container
          id="loginDialogLinks"
          mainAlignment={ContentAlignment.Center}
          wrap={ContentWrap.Wrap}
        >
          <HelpLinkList helpUrlMap={helpLinks} />
        </Container>
        <Grid id="loginDialogControls" columns={[220, 40]} rowGap={8} columnGap={8}>
          <Input
            id="loginUsername"
            placeholder="Username"
            spellCheck={false}
            autoFocus
            value={userName}
            onChange={this.handleInputChange}
            onConfirm={this.logIn}
          />
          <GridCell />
          <Input
            id="loginPassword"
            password
            placeholder="Password"
            value={password}
            onChange={this.handleInputChange}
            onConfirm={this.logIn}
          />
          <Button id="loginButton" round isDefault aria-label="Log in" onClick={this.logIn}>
            <Icon src={Assets.misc.chevronIcon} />
          </Button>
        </Grid>
        {errorMessage && (
          <Message type={MessageType.Error} role="alert">
            {errorMessage}
          </Message>
        )}
        <Label id="loginDialogSubtext" wrap>
          If you do not have a {product} account yet, please
          <br />
          ask your administrator to have one created for you.
        </Label>
        <footer />
      </Container>
    );
  }

  private handleInputChange = (_event: ChangeEvent, { id, value = "" }: InputProperties): void => {
    if (id === "loginUsername") {
      this.setState({ userName: value });
    } else {
      this.setState({ password: value });
    }
  };

  private logIn = async (): Promise<void> => {
    const { password, userName } = this.state;
    try {
      const profile = await ShellInterface.users.authenticate(userName, password);
      this.setState({ errorMessage: "" });
      await webSession.encryptCredentials({ userName, password });
      await requisitions.execute("userAuthenticated", profile);
    } catch (error) {
      this.setState({ errorMessage: errorText(error) });
    }
  };
}
