import type { ReactNode } from "react";
import { Button } from "../../controls";
import { requisitions } from "../../messaging";
import { FormGroupDropdown } from "../target/form-groups";
import { TargetForm } from "../target/target-form";
import { Spinner } from "../window/step-status";
import type { SubStepViewProperties } from "../window-part";
import { configProfiles, onNimbraRegionChange, regionOptions } from "./profile";
import { handleNimbraLogin, signUp } from "./sign-in";
import "./cloud.css";

type CloudProperties = Pick<SubStepViewProperties, "assistant" | "state">;

/** The account in the cloud, and what is to be made there. */
export function CloudView({ assistant, state }: SubStepViewProperties): ReactNode {
  return state.hasNimbraConfig && !state.nimbraLoginInProgress ? (
    <NimbraProfiles assistant={assistant} state={state} />
  ) : (
    <NimbraSetup assistant={assistant} state={state} />
  );
}

/** The way into the cloud for a computer that has none yet. */
function NimbraSetup({ assistant, state }: CloudProperties): ReactNode {
  const { hasNimbraConfig, nimbraLoginInProgress, nimbraSignInInfo } = state;
  const url = nimbraSignInInfo?.info?.url;
  return (
    <div className="nimbra-setup">
      {hasNimbraConfig ? (
        <>
          <b>Halvex Cloud access is being configured.</b>
          <p>Please wait while the Nimbra profile is being loaded.</p>
        </>
      ) : (
        <>
          <b className="no-access">Access to Halvex Cloud is not configured for this computer.</b>
          <p>
            Before starting, access to Halvex Cloud needs to be prepared. Click{" "}
            <b>Nimbra Sign In</b> to securely sign in to your Nimbra account and automatically set
            up a configuration profile. If you do not have an Nimbra account yet, sign up for free
            by clicking <b>Sign Up to Nimbra</b>.
          </p>
        </>
      )}
      <div className="sign-buttons">
        <Button
          caption="Sign Up to Nimbra"
          disabled={nimbraLoginInProgress}
          onClick={() => signUp(assistant)}
        />
        <Button
          caption="Nimbra Sign In"
          isDefault
          disabled={nimbraLoginInProgress}
          onClick={() => void handleNimbraLogin(assistant)}
        />
        {nimbraLoginInProgress && <Spinner />}
      </div>
      {nimbraSignInInfo && <p>{nimbraSignInInfo.message}</p>}
      {url && (
        <p>
          If the Sign In page is not visible,{" "}
          <button
            type="button"
            className="link"
            data-tooltip="Copy URL to clipboard"
            onClick={() => requisitions.writeToClipboard(url)}
          >
            click here
          </button>{" "}
          to copy the URL and paste it into your browser to access it.
        </p>
      )}
    </div>
  );
}

function NimbraProfiles({ assistant, state }: CloudProperties): ReactNode {
  const { formGroupValues, migrationInProgress } = state;
  const regions = regionOptions(formGroupValues);
  const named = (name: string) => ({ id: name, label: name });
  return (
    <div className="target-options">
      <p className="comment">
        Specify the properties of the target Ostra instance. Select a configuration template or
        specify each setting individually in the following sections.
      </p>
      <div className="form-row">
        <FormGroupDropdown
          assistant={assistant}
          state={state}
          setting="profile"
          caption="Nimbra Configuration Profile"
          options={configProfiles(formGroupValues).map(named)}
          optional
          disabled={migrationInProgress}
          tooltip="Choose the Nimbra configuration profile to use."
        />
        {regions.length > 1 && (
          <FormGroupDropdown
            assistant={assistant}
            state={state}
            setting="region"
            caption="Nimbra Region"
            options={regions.map(named)}
            disabled={migrationInProgress}
            tooltip="Choose the Nimbra region to use for resource discovery and provisioning."
            onSelect={(region) => void onNimbraRegionChange(assistant, region)}
          />
        )}
      </div>
      <TargetForm assistant={assistant} state={state} />
    </div>
  );
}
