/*
 * Shows the login page by itself, rendered without any properties.
 */
import type { ReactNode } from "react";
import { LoginPage } from "../login-page";

export const title = "Login page";

export function Section(): ReactNode {
  return <LoginPage />;
}
