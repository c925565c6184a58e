import type { ReactNode } from "react";
import { CheckState } from "../../base";
import { Container, Radiobutton, ValueEditCustom } from "../../controls";
import type { TlsMode } from "./account-form";

const modes: readonly TlsMode[] = ["None", "Required", "Require Certificate"];

/** How an account has to secure its connections. */
export class TlsModeSelector extends ValueEditCustom<{ tlsMode: TlsMode }> {
  override render(): ReactNode {
    const { onDataChange, values } = this.props;
    const chosen = values?.tlsMode ?? "None";
    return (
      <Container className="tlsModes" role="radiogroup" aria-label="TLS">
        {modes.map((tlsMode) => (
          <Radiobutton
            key={tlsMode}
            name="tlsMode"
            caption={tlsMode}
            checkState={tlsMode === chosen ? CheckState.Checked : CheckState.Unchecked}
            onChange={() => onDataChange?.({ ...values, tlsMode })}
          />
        ))}
      </Container>
    );
  }
}
