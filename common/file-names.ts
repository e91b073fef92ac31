/** The last part of a path of any system, or of one that comes from another. */
export function fileNameOf(path: string): string {
  return path.split(/[/\\]/).at(-1)!
}
