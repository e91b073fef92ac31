// Holds every import against the table in imports.ts, and refuses imports past another folder's index and cycles. Types count like
// everything else.

import { existsSync, readFileSync, readdirSync } from 'node:fs'
import { isBuiltin } from 'node:module'
import { dirname, join, normalize, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { MAY_IMPORT, ROOMS, SHARED_FILE, SYSTEM, TEST_HELPERS } from './imports'

const ROOT = dirname(dirname(fileURLToPath(import.meta.url)))
const IMPORT = /^\s*(?:import|export)\s[^'"]*?from\s+['"]([^'"]+)['"]|^\s*import\s+['"]([^'"]+)['"]|\bimport\(\s*['"]([^'"]+)['"]/gm

interface Import {
  from: string
  /** A file of ours, or `SYSTEM`. */
  to: string
}

const files = new Set(sourceFiles())
const imports = [...files].flatMap(importsOf)
const problems = [...imports.flatMap(problemOf), ...imports.flatMap(climbOf), ...cycles(imports)]
for (const problem of problems) console.error(problem)
if (problems.length > 0) process.exit(1)

function sourceFiles(): string[] {
  return Object.keys(MAY_IMPORT)
    .map(folder => folder.split('/')[0]!)
    .filter((folder, index, all) => all.indexOf(folder) === index && existsSync(join(ROOT, folder)))
    .flatMap(folder => readdirSync(join(ROOT, folder), { recursive: true, encoding: 'utf8' }).map(name => join(folder, name)))
    .map(name => name.split(sep).join('/'))
    .filter(name => /\.tsx?$/.test(name))
}

function importsOf(from: string): Import[] {
  const text = readFileSync(join(ROOT, from), 'utf8')
  return [...text.matchAll(IMPORT)].flatMap(([, named, bare, dynamic]) => {
    const name = (named ?? bare ?? dynamic)!
    if (isBuiltin(name)) return [{ from, to: SYSTEM }]
    if (!name.startsWith('.')) return []
    const target = normalize(join(dirname(from), name))
      .split(sep)
      .join('/')
    const to = [target, `${target}.ts`, `${target}.tsx`, `${target}/index.ts`].find(path => files.has(path))
    return to ? [{ from, to }] : []
  })
}

function problemOf({ from, to }: Import): string[] {
  if (to.endsWith(`/${SHARED_FILE}`) || (isTest(from) && isWithin(to, TEST_HELPERS))) return []
  const owner = ownerOf(from)
  if (!owner) return [`${from}: its folder is missing in tools/imports.ts`]
  if (to === SYSTEM) return isTest(from) || MAY_IMPORT[owner]!.includes(SYSTEM) ? [] : [`${from}: ${owner} may not use modules of Node`]
  const allowed = [owner, ...MAY_IMPORT[owner]!, ...(owner === 'runtime' ? [] : ['common'])]
  if (!allowed.some(folder => isWithin(to, folder))) return [`${from}: ${owner} may not import ${to}`]
  const closed = closedFolder(from, to)
  return closed ? [`${from}: enter ${closed} by its index, not by ${to}`] : []
}

/** An import that leads up, from a room of a page to one that is built on it. */
function climbOf({ from, to }: Import): string[] {
  if (isTest(from)) return []
  return Object.entries(ROOMS).flatMap(([page, rooms]) => {
    const [room, other] = [from, to].map(file => (isWithin(file, page) ? file.slice(page.length + 1).split('/') : []))
    // What lies beside the rooms puts them together.
    if (!room || !other || room.length < 2 || other.length < 2) return []
    if (!rooms.includes(room[0]!)) return [`${from}: the room ${room[0]} of ${page} is missing in tools/imports.ts`]
    return rooms.indexOf(room[0]!) < rooms.indexOf(other[0]!)
      ? [`${from}: ${room[0]} lies below ${other[0]}, so it may not import ${to}`]
      : []
  })
}

/**
 * The outermost folder with an index that holds `to` but not `from`, unless `to` is that index. Tests may look inside. A folder
 * with a row of its own in the table is entered by its own index, whatever lies around it.
 */
function closedFolder(from: string, to: string): string | undefined {
  if (isTest(from)) return undefined
  const parts = dirname(to).split('/')
  for (let depth = ownerOf(to)?.split('/').length ?? 1; depth <= parts.length; depth++) {
    const folder = parts.slice(0, depth).join('/')
    if (!isWithin(from, folder) && files.has(`${folder}/index.ts`)) return to === `${folder}/index.ts` ? undefined : folder
  }
  return undefined
}

function cycles(edges: Import[]): string[] {
  const next = new Map<string, string[]>()
  for (const { from, to } of edges) next.set(from, [...(next.get(from) ?? []), to])
  const state = new Map<string, 'open' | 'done'>()
  const found: string[] = []
  const visit = (file: string, road: string[]): void => {
    if (state.get(file) === 'open') found.push(`cycle: ${[...road.slice(road.indexOf(file)), file].join(' -> ')}`)
    if (state.has(file)) return
    state.set(file, 'open')
    for (const to of next.get(file) ?? []) visit(to, [...road, file])
    state.set(file, 'done')
  }
  for (const file of files) visit(file, [])
  return found
}

function ownerOf(file: string): string | undefined {
  return Object.keys(MAY_IMPORT)
    .filter(folder => isWithin(file, folder))
    .toSorted((a, b) => b.length - a.length)[0]
}

function isTest(file: string): boolean {
  return /\.test\.tsx?$/.test(file) || isWithin(file, 'test') || isWithin(file, 'bench')
}

/** `main/start` names the file `main/start.ts` as well as a folder. */
function isWithin(file: string, folder: string): boolean {
  return file.startsWith(`${folder}/`) || file === `${folder}.ts`
}
