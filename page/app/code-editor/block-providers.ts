import type { editor, IPosition, languages } from "monaco-editor";

/** A code block of an editor model, as far as the providers look at it. */
export interface ProvidedBlock {
  /** The block holds a command of the editor itself. */
  isInternal: boolean;
}

/** A model that is divided into code blocks; others get no help. */
interface BlockModel {
  executionContexts?: { contextFromPosition(position: IPosition): ProvidedBlock | undefined };
}

type Answer<T> = languages.ProviderResult<T>;

/** What the language services answer for a block and a position. */
export interface BlockLanguageServices {
  findDefinition(block: ProvidedBlock, position: IPosition): Answer<languages.Definition>;
  findDocumentHighlight(
    block: ProvidedBlock,
    position: IPosition,
  ): Answer<languages.DocumentHighlight[]>;
  getHover(block: ProvidedBlock, position: IPosition): Answer<languages.Hover>;
  findReferences(block: ProvidedBlock, position: IPosition): Answer<languages.Location[]>;
  getRenameLocations(
    block: ProvidedBlock,
    position: IPosition,
    newName: string,
  ): Answer<languages.WorkspaceEdit & languages.Rejection>;
  getSignatureHelp(
    block: ProvidedBlock,
    position: IPosition,
  ): Answer<languages.SignatureHelpResult>;
}

/** Asks the services for the block at a position; outside of blocks there is nothing to tell. */
class BlockProvider {
  constructor(protected readonly services: BlockLanguageServices) {}

  protected ask<T>(
    model: editor.ITextModel,
    position: IPosition,
    question: (block: ProvidedBlock) => Answer<T>,
  ): Answer<T> {
    const { executionContexts } = model as BlockModel;
    const block = executionContexts?.contextFromPosition(position);
    return block && !block.isInternal ? question(block) : undefined;
  }
}

export class DefinitionProvider extends BlockProvider implements languages.DefinitionProvider {
  provideDefinition(model: editor.ITextModel, position: IPosition) {
    return this.ask(model, position, (block) => this.services.findDefinition(block, position));
  }
}

export class DocumentHighlightProvider
  extends BlockProvider
  implements languages.DocumentHighlightProvider
{
  provideDocumentHighlights(model: editor.ITextModel, position: IPosition) {
    return this.ask(model, position, (block) =>
      this.services.findDocumentHighlight(block, position),
    );
  }
}

export class HoverProvider extends BlockProvider implements languages.HoverProvider {
  provideHover(model: editor.ITextModel, position: IPosition) {
    return this.ask(model, position, (block) => this.services.getHover(block, position));
  }
}

export class ReferencesProvider extends BlockProvider implements languages.ReferenceProvider {
  provideReferences(model: editor.ITextModel, position: IPosition) {
    return this.ask(model, position, (block) => this.services.findReferences(block, position));
  }
}

export class RenameProvider extends BlockProvider implements languages.RenameProvider {
  provideRenameEdits(model: editor.ITextModel, position: IPosition, newName: string) {
    return this.ask(model, position, (block) =>
      this.services.getRenameLocations(block, position, newName),
    );
  }
}

export class SignatureHelpProvider
  extends BlockProvider
  implements languages.SignatureHelpProvider
{
  provideSignatureHelp(model: editor.ITextModel, position: IPosition) {
    return this.ask(model, position, (block) => this.services.getSignatureHelp(block, position));
  }
}
