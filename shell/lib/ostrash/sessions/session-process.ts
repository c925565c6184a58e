export function runSessionProcess(): void {}
