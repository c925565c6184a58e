import { type ReactNode, useEffect, useRef } from "react";
import { classNames } from "../../base";
import { Button } from "../../controls";
import "./wizard.css";

export interface WizardProperties {
  /** The names of all steps, in their order. */
  steps: readonly string[];
  current: number;
  /** Of the current step, like all that follows. */
  title: string;
  description: ReactNode;
  children: ReactNode;
  /** How the step stands, below it. */
  status?: ReactNode;
  canGoOn: boolean;
  /** While something is under way, the user stays on the step. */
  isBusy: boolean;
  /** On the button that ends the last step. */
  finishCaption?: string;
  onBack(): void;
  onNext(): void;
  onCancel(): void;
}

/** Leads through a task step by step. Its owner keeps the step, and says when it is done. */
export function Wizard(properties: WizardProperties): ReactNode {
  const { canGoOn, children, current, description, finishCaption = "Finish" } = properties;
  const { isBusy, onBack, onCancel, onNext, status, steps, title } = properties;
  const isLast = current === steps.length - 1;
  const stepsRef = useRef<HTMLOListElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step is read from its top
  useEffect(() => {
    stepsRef.current?.scrollIntoView({ block: "nearest" });
  }, [current]);
  return (
    <div className="wizard">
      <ol ref={stepsRef} className="wizardSteps">
        {steps.map((name, index) => (
          <li
            key={name}
            className={classNames(index < current && "complete")}
            aria-current={index === current ? "step" : undefined}
          >
            <span className="number">{index + 1}</span>
            <span className="name" data-name={name}>
              {name}
            </span>
          </li>
        ))}
      </ol>
      <section className="wizardPage">
        <h2>{title}</h2>
        <div className="description">{description}</div>
        {children}
        {status}
      </section>
      <footer className="wizardButtons">
        <Button caption="Cancel" disabled={isBusy} onClick={onCancel} />
        <span className="expander" />
        <Button caption="Back" disabled={isBusy || current === 0} onClick={onBack} />
        <Button
          caption={isLast ? finishCaption : "Next"}
          isDefault
          disabled={isBusy || !canGoOn}
          onClick={onNext}
        />
      </footer>
    </div>
  );
}
