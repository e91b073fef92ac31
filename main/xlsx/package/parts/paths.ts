// Paths of parts inside a package, without a leading slash.

export const WORKBOOK_PATH = 'xl/workbook.xml'
export const WORKBOOK_RELS_PATH = 'xl/_rels/workbook.xml.rels'

/** "xl/worksheets/sheet1.xml" keeps its relationships in "xl/worksheets/_rels/sheet1.xml.rels". */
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
  if (target.startsWith('/')) return target.slice(1)
  const path = owner.split('/').slice(0, -1)
  for (const segment of target.split('/')) {
    if (segment === '..') path.pop()
    else if (segment !== '' && segment !== '.') path.push(segment)
  }
  return path.join('/')
}
