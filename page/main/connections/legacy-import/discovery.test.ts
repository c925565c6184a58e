import { expect, it } from "vitest";
import type { LegacyDiscovery } from "../../../../protocol/legacy-records";
import { noticeLines, pendingPages, summaryLines } from "./discovery";

const issues = [
  { item: "a", message: "" },
  { item: "b", message: "" },
];
const connections = { connectionsPending: true, connectionCount: 1, issues: [] };
const source = { id: "1", label: "One", projectCount: 2, issueCount: 0, copyPending: true };
const all = { deleteProjectSources: true, copyProjectSshKeys: true, deleteProjectSshKeys: true };

it.each<[string, LegacyDiscovery, string[], string[], typeof all?]>([
  ["nothing", {}, [], []],
  [
    "connections",
    {
      davenloft: connections,
      vscode: { ...connections, connectionCount: 3, profileCount: 2, logFileCount: 1, issues },
    },
    [
      "Ostra Davenloft 8: 1 connection",
      "Ostra Shell for VS Code: 3 connections in 2 profiles · 2 items needs attention",
    ],
    [
      "Import 1 Ostra Davenloft 8 connection definition",
      "Import 3 Ostra Shell for VS Code connection definitions",
      "Delete 1 old VS Code extension log file",
    ],
  ],
  [
    "nothing but issues",
    {
      vscode: {
        connectionsPending: false,
        connectionCount: 0,
        profileCount: 0,
        logFileCount: 4,
        issues,
      },
      projects: {
        sources: [{ ...source, projectCount: 0, issueCount: 1, copyPending: false }],
        sshKeyCount: 0,
        issues: issues.slice(1),
      },
    },
    [
      "Ostra Shell for VS Code: 2 items needs attention",
      "Migration Assistant: 1 item needs attention",
    ],
    [
      "Retry the Ostra Shell for VS Code configuration import",
      "Retry the Migration Assistant project import",
    ],
  ],
  [
    "projects of two places with keys",
    { projects: { sources: [source, { ...source, id: "2" }], sshKeyCount: 1, issues: [] } },
    ["Migration Assistant: 4 projects"],
    [
      "Import 4 Migration Assistant projects",
      "Delete original Migration Assistant project files",
      "Copy 1 SSH key for jump host instances",
      "Delete original SSH keys after copying",
    ],
  ],
  [
    "projects without their keys",
    { projects: { sources: [source], sshKeyCount: 1, issues: [] } },
    ["Migration Assistant: 2 projects"],
    ["Import 2 Migration Assistant projects"],
    { deleteProjectSources: false, copyProjectSshKeys: false, deleteProjectSshKeys: true },
  ],
])("tells of %s", (_, discovery, notice, summary, selections = all) => {
  expect(noticeLines(discovery).map((line) => line.join(": "))).toEqual(notice);
  const pages = pendingPages(discovery);
  expect(pages.flatMap((page) => summaryLines(page, discovery, selections))).toEqual(summary);
});
