// An office program of others, kept open while documents are checked: starting it takes a hundred times longer than a document.

import { execFileSync, spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { errorCode } from '../../common'

/** Problems of one kind in one workbook. */
export const MOST_TOLD = 5
const BRIDGE = fileURLToPath(new URL('office.py', import.meta.url))

/** Errors are null. */
export type OfficeCells = Record<string, (string | number | null)[][]>

/** By place: "Data!R2C3" for a cell, "name Rates" for a name. */
export type OfficeReferences = Record<string, string>

/** By kind and place, such as "filter Data.A1:Data.C9". */
export type OfficeFeatures = Record<string, string>

export interface CellPlace {
  sheet: string
  row: number
  column: number
}

export interface LineChange {
  sheetName: string
  kind: 'insert-rows' | 'remove-rows' | 'insert-cols' | 'remove-cols'
  index: number
  count: number
}

/** `content` is the document as the program knows it, in flat OpenDocument markup. */
export interface PrintedDocument {
  pdf: Uint8Array
  content: string
}

/** What the program shows of a slide and its notes. */
export interface OfficeSlide {
  text: string
  tables: number
  pictures: number
  objects: number
}

interface Answer {
  text?: string
  pages?: number
  pdf?: string
  content?: string
  slides?: OfficeSlide[]
  cells?: OfficeCells
  references?: OfficeReferences
  features?: OfficeFeatures
}

export class Office {
  readonly #folder = mkdtempSync(join(tmpdir(), 'verify-'))
  readonly #program: ChildProcess
  readonly #bridge: ChildProcess
  readonly #answers: AsyncIterator<string>
  #count = 0

  /** `locale`: how it reads and writes numbers and dates, such as "pt-PT"; otherwise as the system does. */
  constructor(locale?: string) {
    const pipe = `verify${process.pid}${locale ?? ''}`
    const folder = join(this.#folder, 'profile')
    if (locale !== undefined) {
      mkdirSync(join(folder, 'user'), { recursive: true })
      writeFileSync(join(folder, 'user', 'registrymodifications.xcu'), settingsFor(locale))
    }
    const profile = pathToFileURL(folder).href
    const options = ['--headless', '--norestore', '--nologo', `-env:UserInstallation=${profile}`, `--accept=pipe,name=${pipe};urp;`]
    // A group of its own: the program starts another, which would outlive it.
    this.#program = spawn('soffice', options, { stdio: 'ignore', detached: true })
    this.#bridge = spawn(pythonWithUno(), [BRIDGE, pipe], { stdio: ['pipe', 'pipe', 'inherit'] })
    this.#answers = createInterface({ input: this.#bridge.stdout! })[Symbol.asyncIterator]()
  }

  /** The text of a document as the program shows it. Fails when the program does not open it. */
  async textOf(bytes: Uint8Array, extension: string): Promise<string> {
    return (await this.textAndPagesOf(bytes, extension)).text
  }

  async textAndPagesOf(bytes: Uint8Array, extension: string): Promise<{ text: string; pages: number }> {
    const { text, pages } = await this.#ask(bytes, extension)
    return { text: text!, pages: pages! }
  }

  /** The text once the program has accepted or rejected all tracked changes. */
  async settledTextOf(bytes: Uint8Array, decision: 'accepted' | 'rejected'): Promise<string> {
    return (await this.#ask(bytes, 'docx', [decision])).text!
  }

  async slidesOf(bytes: Uint8Array): Promise<OfficeSlide[]> {
    return (await this.#ask(bytes, 'pptx')).slides!
  }

  /**
   * The cells of a workbook by the names of its sheets, row by row from the first cell, all formulas calculated anew after the program
   * itself has inserted or removed rows or columns.
   */
  async cellsOf(bytes: Uint8Array, extension: string, changes: readonly LineChange[] = []): Promise<OfficeCells> {
    return (await this.#ask(bytes, extension, ['cells', ...changes.flatMap(lineChange)])).cells!
  }

  /** Where formulas, names, rules and tables point to after the program itself has inserted or removed rows or columns. */
  async referencesOf(bytes: Uint8Array, changes: readonly LineChange[] = []): Promise<OfficeReferences> {
    return (await this.#ask(bytes, 'xlsx', ['references', ...changes.flatMap(lineChange)])).references!
  }

  /** What a workbook holds beside its cells, after the same. */
  async featuresOf(bytes: Uint8Array, changes: readonly LineChange[] = []): Promise<OfficeFeatures> {
    return (await this.#ask(bytes, 'xlsx', ['features', ...changes.flatMap(lineChange)])).features!
  }

  /** With `hasTags` the PDF names what its text is: paragraphs, headings, lists. */
  async print(bytes: Uint8Array, extension: string, { hasTags = false } = {}): Promise<PrintedDocument> {
    const { pdf, content } = await this.#ask(bytes, extension, hasTags ? ['print', 'tags'] : ['print'])
    return { pdf: Buffer.from(pdf!, 'base64'), content: content! }
  }

  async #ask(bytes: Uint8Array, extension: string, question: readonly (string | number)[] = []): Promise<Answer> {
    const path = join(this.#folder, `${++this.#count}.${extension}`)
    writeFileSync(path, bytes)
    this.#bridge.stdin!.write(`${[path, ...question].join('\t')}\n`)
    const answer = await this.#answers.next()
    rmSync(path)
    if (answer.done) throw new Error('the office program has ended')
    const { error, ...shown } = JSON.parse(answer.value) as Answer & { error?: string }
    if (error !== undefined) throw new Error(error)
    return shown
  }

  close(): void {
    this.#bridge.kill()
    if (this.#program.pid !== undefined) endGroup(this.#program.pid)
    rmSync(this.#folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
  }
}

/** The program goes on to use fonts that a document brought along, in all that it opens afterwards: such documents come last. */
export function fontsLast<Item>(items: readonly Item[], bytesOf: (item: Item) => Uint8Array): Item[] {
  const bringsFonts = (item: Item): number => Number(Buffer.from(bytesOf(item)).includes('word/fonts/'))
  return items.toSorted((one, other) => bringsFonts(one) - bringsFonts(other))
}

/** Some documents have ended the program already. */
function endGroup(pid: number): void {
  try {
    process.kill(-pid)
  } catch (error) {
    if (errorCode(error) !== 'ESRCH') throw error
  }
}

/**
 * Cells that show something else than before, a line for each. `placeAfter` tells where a cell is now, and nothing for one that does
 * not count.
 */
export function cellDifferences(
  before: OfficeCells,
  after: OfficeCells,
  placeAfter: (place: CellPlace) => CellPlace | undefined,
): string[] {
  const found: string[] = []
  for (const [sheet, rows] of Object.entries(before)) {
    for (const [row, cells] of rows.entries()) {
      for (const [column, value] of cells.entries()) {
        const place = placeAfter({ sheet, row, column })
        const shown = place && after[sheet]?.[place.row]?.[place.column]
        const now = shown === undefined ? '' : shown
        if (place && !isSameValue(value, now)) found.push(`${sheet}!R${row + 1}C${column + 1} is ${now} instead of ${value}`)
      }
    }
  }
  return found.slice(0, MOST_TOLD)
}

export function featureDifferences(expected: OfficeFeatures, found: OfficeFeatures): string[] {
  return [...new Set([...Object.keys(expected), ...Object.keys(found)])]
    .filter(place => expected[place] !== found[place])
    .map(place => `${place} is ${found[place]} instead of ${expected[place]}`)
}

/** But for the last digits, which depend on the order of an addition. */
export function isSameValue(a: string | number | null, b: string | number | null): boolean {
  if (typeof a !== 'number' || typeof b !== 'number') return a === b
  return Math.abs(a - b) <= Math.max(Math.abs(a), Math.abs(b)) * 1e-9 + 1e-12
}

/** Texts become numbers in formulas wherever its language reads one. */
function settingsFor(locale: string): string {
  const items = [
    ['Setup/L10N', 'ooSetupSystemLocale', locale],
    ['Office.Calc/Formula/Syntax', 'StringConversion', '3'],
  ].map(
    ([path, name, value]) =>
      `<item oor:path="/org.openoffice.${path}"><prop oor:name="${name}" oor:op="fuse"><value>${value}</value></prop></item>`,
  )
  return `<?xml version="1.0"?><oor:items xmlns:oor="http://openoffice.org/2001/registry">${items.join('')}</oor:items>`
}

function lineChange({ sheetName, kind, index, count }: LineChange): (string | number)[] {
  return [sheetName, kind, index, count]
}

/** Only the system's own Python has the module that speaks to the office program; others may come first on the path. */
function pythonWithUno(): string {
  const found = execFileSync('which', ['-a', 'python3'], { encoding: 'utf8' }).trim().split('\n')
  const python = found.find(path => spawnSync(path, ['-c', 'import uno']).status === 0)
  if (!python) throw new Error('no python3 with the module "uno"')
  return python
}
