// Paths of parts inside a package, without a leading slash.

/** "word/document.xml" keeps its relationships in "word/_rels/document.xml.rels". */
export function relsPathFor(part: string): string {
  const at = part.lastIndexOf('/') + 1
  return `${part.slice(0, at)}_rels/${part.slice(at)}.rels`
}

/** The way back. The relationships of the package itself belong to the empty path. */
export function partPathForRels(rels: string): string {
  return rels.replace(/(^|\/)_rels\/([^/]*)\.rels$/, '$1$2')
}

/** The part that a relationship's target names, seen from the part that owns the relationship. */
export function resolveRelTarget(owner: string, target: string): string {
  const steps = target.startsWith('/') ? [] : owner.split('/').slice(0, -1)
  for (const step of target.split('/')) {
    if (step === '..') steps.pop()
    else if (step !== '' && step !== '.') steps.push(step)
  }
  return steps.join('/')
}

/** `before`, one more than the highest number that stands between these two in any path, `after`. */
export function nextPartPath(paths: Iterable<string>, before: string, after: string): string {
  let highest = 0
  for (const path of paths) {
    const digits = path.startsWith(before) && path.endsWith(after) ? path.slice(before.length, path.length - after.length) : ''
    if (/^\d{1,9}$/.test(digits)) highest = Math.max(highest, Number(digits))
  }
  return `${before}${highest + 1}${after}`
}

/** The shortest way from a part to another, as a relationship's target. */
export function relativeTarget(owner: string, path: string): string {
  const from = owner.split('/').slice(0, -1)
  const to = path.split('/')
  let shared = 0
  while (shared < from.length && shared < to.length - 1 && from[shared] === to[shared]) shared++
  return '../'.repeat(from.length - shared) + to.slice(shared).join('/')
}
