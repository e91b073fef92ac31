// A shape's own outline (`a:custGeom`) as path texts in a box of one by one, apart by how they are painted.

import { TagCursor, rawAttrs } from '../markup'
import { evalGuides, resolveToken, type Guide } from './guides'
import { emitNorm, maxCoord, toAbsCmds, type GeomPath, type PointTokens } from './path-commands'

/**
 * Tokens are parted by single blanks: a letter (M, L, Q, C or Z), then its points as x and y, each from 0 to 1 inside the
 * shape's box. Whoever draws multiplies the numbers in turn by width and height.
 */
export interface CustGeomPaths {
  path?: string
  fillPath?: string
  strokePath?: string
  /** Of what lies within two of its lines nothing is filled. */
  hasHoles?: true
}

const CMD_LETTER = new Map<string, 'M' | 'L' | 'Q' | 'C'>([
  ['a:moveTo', 'M'],
  ['a:lnTo', 'L'],
  ['a:quadBezTo', 'Q'],
  ['a:cubicBezTo', 'C'],
])
const CMD_PT_COUNT = { M: 1, L: 1, Q: 2, C: 3 }

/** The XML may be any text that holds the geometry; the shape's size is in EMU, 0 when it is unknown. */
export function parseCustGeom(shapeXml: string, shapeW: number, shapeH: number): CustGeomPaths | undefined {
  const geometry = readGeometry(shapeXml)
  if (!geometry) return undefined
  const environment = evalGuides(geometry.guides, shapeW, shapeH)
  const resolved = geometry.paths.map(path => ({ path, commands: toAbsCmds(path, token => resolveToken(token, environment)) }))

  let fallbackW = 0
  let fallbackH = 0
  for (const { path, commands } of resolved) {
    if (!path.w) fallbackW = Math.max(fallbackW, maxCoord(commands, 0))
    if (!path.h) fallbackH = Math.max(fallbackH, maxCoord(commands, 1))
  }
  const groups: Record<Group, string[]> = { path: [], fillPath: [], strokePath: [] }
  for (const { path, commands } of resolved) {
    const group = groupOf(path)
    const text = group && emitNorm(commands, path.w || shapeW || fallbackW || 1, path.h || shapeH || fallbackH || 1)
    if (text) groups[group].push(text)
  }
  const found = Object.entries(groups).filter(([, texts]) => texts.length > 0)
  if (found.length === 0) return undefined
  // Paths of their own are laid over each other.
  const hasHoles = found.every(([, texts]) => texts.length === 1 && texts[0]!.lastIndexOf('M') > 0)
  return { ...Object.fromEntries(found.map(([group, texts]) => [group, texts.join(' ')])), ...(hasHoles && { hasHoles }) }
}

type Group = 'path' | 'fillPath' | 'strokePath'

function groupOf({ fill, stroke }: GeomPath): Group | undefined {
  const isFilled = fill !== 'none'
  const isStroked = stroke === undefined || !['0', 'false', 'none'].includes(stroke)
  if (isFilled) return isStroked ? 'path' : 'fillPath'
  return isStroked ? 'strokePath' : undefined
}

function readGeometry(xml: string): { guides: Guide[]; paths: GeomPath[] } | undefined {
  const from = xml.indexOf('<a:custGeom')
  const to = from < 0 ? -1 : xml.indexOf('</a:custGeom>', from)
  if (to < 0) return undefined

  const guides: Guide[] = []
  const paths: GeomPath[] = []
  let inGuides = false
  let path: GeomPath | undefined
  let pending: { c: 'M' | 'L' | 'Q' | 'C'; pts: PointTokens[] } | undefined

  for (const tags = new TagCursor(xml.slice(from, to)); tags.next();) {
    const { name, kind } = tags
    const isClosing = kind === 'close'
    const isEmpty = kind === 'empty'
    const attributes = Object.fromEntries(rawAttrs(tags.text))
    if (name === 'a:avLst' || name === 'a:gdLst') inGuides = !isClosing && !isEmpty
    else if (name === 'a:path') {
      pending = undefined
      if (!isClosing) path = startPath(attributes)
      if (path && (isClosing || isEmpty)) {
        paths.push(path)
        path = undefined
      }
    } else if (isClosing) continue
    else if (name === 'a:gd') {
      const { name: guide, fmla } = attributes
      if (inGuides && guide && fmla) guides.push({ name: guide, fmla })
    } else if (!path) continue
    else if (CMD_LETTER.has(name)) pending = { c: CMD_LETTER.get(name)!, pts: [] }
    else if (name === 'a:pt' && pending) {
      pending.pts.push([attributes['x'] ?? '0', attributes['y'] ?? '0'])
      if (pending.pts.length < CMD_PT_COUNT[pending.c]) continue
      path.cmds.push(pending)
      pending = undefined
    } else if (name === 'a:arcTo') {
      const { wR = '0', hR = '0', stAng = '0', swAng = '0' } = attributes
      path.cmds.push({ c: 'A', arc: { wR, hR, stAng, swAng } })
    } else if (name === 'a:close') path.cmds.push({ c: 'Z' })
  }
  return { guides, paths }
}

function startPath({ w, h, fill, stroke }: Record<string, string>): GeomPath {
  return { w: w === undefined ? undefined : Number(w) || 0, h: h === undefined ? undefined : Number(h) || 0, fill, stroke, cmds: [] }
}
