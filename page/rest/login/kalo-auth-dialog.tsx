import { createRef, type ReactNode } from "react";
import {
  type IKaloAuthApp,
  KaloAuthenticate,
  KaloBaseService,
} from "../../../shell/lib/ostrash/plugins/kalo_plugin/sdk/typescript/service";
import type { IKaloLoginResult } from "../../../shell/lib/ostrash/plugins/kalo_plugin/sdk/typescript/session";
import { errorText } from "../../base";
import {
  Button,
  ComponentBase,
  Dialog,
  Dropdown,
  DropdownItem,
  Icon,
  IconGlyph,
  Input,
  Label,
  ProgressIndicator,
} from "../../controls";
import type { KaloLoginRequest } from "../../main/documents/rest-sdk";
import { requisitions } from "../../messaging";
import "./kalo-auth-dialog.css";

const serverVendorId = "0x31000000000000000000000000000000";
const supportedVendors = [KaloAuthenticate.kaloVendorId, serverVendorId];

interface AuthDialogState {
  request?: KaloLoginRequest;
  userName: string;
  password: string;
  error: string;
  authAppList: IKaloAuthApp[];
  selectedAuthApp?: string;
  authenticating: boolean;
}

/** Signs in at a REST service for a script, which never gets the password. */
export class KaloAuthDialog extends ComponentBase<{}, AuthDialogState> {
  override state: AuthDialogState = {
    userName: "",
    password: "",
    error: "",
    authAppList: [],
    authenticating: false,
  };

  private readonly dialogRef = createRef<Dialog>();
  private readonly passwordRef = createRef<HTMLInputElement>();
  private readonly unregister = requisitions.register(
    "requestKaloAuthentication",
    async (request) => this.showRequest(request),
  );

  override componentWillUnmount(): void {
    this.unregister();
    super.componentWillUnmount();
  }

  override render(): ReactNode {
    const { authAppList, authenticating, error, password, request, selectedAuthApp, userName } =
      this.state;
    const canSignIn = !error && !authenticating && userName !== "" && password !== "";
    const apps = authAppList.length > 0 ? authAppList.map(({ name }) => name) : [selectedAuthApp];
    return (
      <Dialog
        ref={this.dialogRef}
        id="kaloAuthDialog"
        caption={
          <>
            <Icon src={IconGlyph.Lock} />
            Ostra REST Service Authentication
          </>
        }
        onClose={this.handleClose}
        content={
          <div className="kaloAuthentication">
            {request?.service && (
              <>
                <Label caption="Service:" />
                <Label caption={request.service} />
              </>
            )}
            <Label caption="Sign in with:" />
            <Dropdown
              id="authAppDropdown"
              aria-label="Sign in with"
              selection={selectedAuthApp}
              onSelect={(_final, [app]) => app !== undefined && this.chooseApp(app)}
            >
              {apps.flatMap((app) =>
                app ? [<DropdownItem key={app} id={app} caption={app} />] : [],
              )}
            </Dropdown>
            <Label caption="User Name:" />
            <Input
              autoFocus={!request?.user}
              aria-label="User Name"
              value={userName}
              onChange={(_event, { value = "" }) => this.setState({ userName: value, error: "" })}
              onConfirm={() => this.passwordRef.current?.focus()}
            />
            <Label caption="Password:" />
            <Input
              id="kaloPasswordInput"
              innerRef={this.passwordRef}
              autoFocus={Boolean(request?.user)}
              aria-label="Password"
              password
              value={password}
              onChange={(_event, { value = "" }) => this.setState({ password: value, error: "" })}
              onConfirm={() => void this.signIn()}
            />
            {authenticating && (
              <div className="busy">
                <ProgressIndicator linear indicatorWidth={40} indicatorHeight={7} />
                Authenticating ...
              </div>
            )}
            {error && <Label className="problem" caption={error} />}
          </div>
        }
        actions={{
          end: [
            <Button
              key="ok"
              id="ok"
              isDefault
              caption="OK"
              disabled={!canSignIn}
              onClick={() => void this.signIn()}
            />,
            <Button key="cancel" id="cancel" caption="Cancel" onClick={() => this.close(true)} />,
          ],
        }}
      />
    );
  }

  private async showRequest(request: KaloLoginRequest): Promise<boolean> {
    const { request: former } = this.state;
    const userName = request.user ?? "";
    // What was typed is meant for one service and one user.
    const isSame = former?.service === request.service && this.state.userName === userName;
    this.setState({
      request,
      userName,
      password: isSame ? this.state.password : "",
      authAppList: [],
      selectedAuthApp: request.payload.authApp,
      error: "",
    });
    this.dialogRef.current?.open();
    void this.loadApps(request);
    return true;
  }

  private async loadApps(request: KaloLoginRequest): Promise<void> {
    try {
      const apps = request.service ? await supportedApps(serviceOf(request)) : [];
      if (this.state.request !== request) return;
      const wanted = request.payload.authApp;
      const isListed = apps.some(({ name }) => name === wanted);
      const selectedAuthApp = isListed ? wanted : (apps[0]?.name ?? wanted);
      this.setState({ authAppList: apps, selectedAuthApp, error: "" });
    } catch (error) {
      if (this.state.request === request) this.setState({ error: String(error) });
    }
  }

  private chooseApp(app: string): void {
    const { request } = this.state;
    if (request) request.payload.authApp = app;
    this.setState({ selectedAuthApp: app, error: "" });
  }

  private async signIn(): Promise<void> {
    const { authAppList, authenticating, password, request, selectedAuthApp, userName } =
      this.state;
    if (!request || authenticating) return;
    if (!userName) {
      this.setState({ error: "No user name given." });
      return;
    }
    if (!request.service || !selectedAuthApp) {
      this.setState({ error: "No authentication app is known for this service." });
      return;
    }
    this.setState({ authenticating: true });
    const result = await this.authenticate(request, {
      app: selectedAuthApp,
      vendor: authAppList.find(({ name }) => name === selectedAuthApp)?.vendorId,
      username: userName,
      password,
    });
    if (this.state.request !== request) return;
    request.user = userName;
    this.setState({ authenticating: false, error: result.errorMessage ?? "" });
    // What is typed next takes the place of the wrong password.
    if (result.errorMessage) return this.passwordRef.current?.select();
    request.payload.loginResult = result;
    this.close(false);
  }

  private async authenticate(
    request: KaloLoginRequest,
    options: Parameters<KaloBaseService["authenticate"]>[0],
  ): Promise<IKaloLoginResult> {
    try {
      return await serviceOf(request).authenticate(options);
    } catch (error) {
      return { errorMessage: errorText(error) };
    }
  }

  private close(isCancelled: boolean): void {
    this.dialogRef.current?.close(isCancelled);
  }

  private readonly handleClose = (isCancelled: boolean): void => {
    const { password, request } = this.state;
    if (!request) return;
    this.setState({
      request: undefined,
      authenticating: false,
      password: isCancelled ? password : "",
    });
    if (isCancelled) void requisitions.execute("cancelKaloAuthentication", request);
    else void requisitions.execute("acceptKaloAuthentication", { request, password });
  };
}

function serviceOf({ payload, service = "" }: KaloLoginRequest): KaloBaseService {
  return new KaloBaseService(service, payload.authPath);
}

/** Those whose login this dialog can do. */
async function supportedApps(service: KaloBaseService): Promise<IKaloAuthApp[]> {
  const all = await service.getAuthApps();
  if (all.length === 0) {
    throw new Error(
      "No Authentication Apps have been defined for this service. Please add an Kalo or Ostra Internal Authentication App to the service first.",
    );
  }
  const supported = all.filter(({ vendorId }) => supportedVendors.includes(vendorId));
  if (supported.length === 0) {
    throw new Error(
      "The embedded Kalo SDK only supports Kalo or Ostra Internal Authentication Apps. Please add a Kalo or Ostra Internal Authentication App to the service first.",
    );
  }
  return supported;
}
