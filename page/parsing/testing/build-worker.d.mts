export function buildLanguageWorker(folder: string): Promise<string>;
