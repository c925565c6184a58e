import {
  type MigrationProject,
  MigrationWorkStatus as WorkStatus,
} from "../../../../protocol/migration-records";
import { type MigrationServices, OpenProject } from "./open-project";
import { describeProject, noProject, Projects, type StoredProject } from "./projects";
import { settleWork } from "./work";

/** The migrations of all users, of which one at a time is open. */
export class Migrations {
  private readonly projects: Projects;
  /** Once opened, a project keeps its passwords until the backend ends. */
  private readonly known = new Map<string, OpenProject>();
  private current?: OpenProject;

  constructor(
    configurationFolder: string,
    private readonly services: MigrationServices,
  ) {
    this.projects = new Projects(configurationFolder);
    // A backend that ended while changes followed has left its target read-only.
    for (const folder of this.projects.folders()) {
      try {
        settleWork(folder, services.sessions);
      } catch {
        // A damaged project keeps nobody from working; whoever opens it learns what is wrong.
      }
    }
  }

  /** The one that plan and work commands mean. */
  opened(userId: number): OpenProject {
    if (this.current?.project.owner !== userId) throw new Error("No migration project is open.");
    return this.current;
  }

  list(userId: number): MigrationProject[] {
    return this.projects.list(userId).map(describeProject);
  }

  /** The last one, unless its migration is over and its window closed. */
  last(userId: number): MigrationProject {
    const [last] = this.projects.list(userId);
    return last && !last.isDone ? describeProject(last) : noProject;
  }

  async create(userId: number, name: string, address: string): Promise<MigrationProject> {
    await this.leaveCurrent();
    return this.use(this.projects.create(userId, name, address));
  }

  async open(userId: number, id: string): Promise<MigrationProject> {
    const project = this.projects.find(userId, id);
    if (this.current?.project.id !== id) await this.leaveCurrent();
    return this.use({ ...project, openedAt: Date.now() });
  }

  async close(userId: number, id: string): Promise<void> {
    const { current } = this;
    if (current?.project.id !== this.projects.find(userId, id).id) return;
    const wasFollowing = current.work.state.status === WorkStatus.READY;
    await this.leaveCurrent();
    const { status, stages } = current.work.state;
    if (wasFollowing && status === WorkStatus.ERROR) {
      throw new Error(stages.flatMap(({ errors }) => errors).join(" "));
    }
  }

  /** Brings the last changes of a source to its copy, before the backend ends. */
  async end(): Promise<void> {
    await this.current?.work.finish();
  }

  private use(project: StoredProject): MigrationProject {
    this.projects.save(project);
    let opened = this.known.get(project.id);
    if (!opened) {
      opened = new OpenProject(project, this.projects.folderOf(project), this.services);
      this.known.set(project.id, opened);
    }
    this.current = opened;
    return describeProject(project);
  }

  private async leaveCurrent(): Promise<void> {
    const { current } = this;
    if (!current) return;
    const { project, work } = current;
    if (work.state.status === WorkStatus.IN_PROGRESS) {
      throw new Error(`The migration of "${project.name}" is running. Stop it first.`);
    }
    // Until then it is the one that the end of the backend has to wait for.
    await work.finish();
    if (this.current === current) this.current = undefined;
    if (work.state.status === WorkStatus.FINISHED) this.projects.save({ ...project, isDone: true });
    await current.leave();
  }
}
