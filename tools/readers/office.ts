// An office program of others, kept open while documents are checked: starting it takes a hundred times longer than a document.

import { execFileSync, spawn, spawnSync, type ChildProcess } from 'node:child_process'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { fileURLToPath, pathToFileURL } from 'node:url'

const BRIDGE = fileURLToPath(new URL('office.py', import.meta.url))

/** Errors are null. */
export type OfficeCells = Record<string, (string | number | null)[][]>

/** By place: "Data!R2C3" for a cell, "name Rates" for a name. */
export type OfficeReferences = Record<string, string>

export interface LineChange {
  sheetName: string
  kind: 'insert-rows' | 'remove-rows' | 'insert-cols' | 'remove-cols'
  index: number
  count: number
}

interface Answer {
  text?: string
  cells?: OfficeCells
  references?: OfficeReferences
}

export class Office {
  readonly #folder = mkdtempSync(join(tmpdir(), 'verify-'))
  readonly #program: ChildProcess
  readonly #bridge: ChildProcess
  readonly #answers: AsyncIterator<string>
  #count = 0

  constructor() {
    const pipe = `verify${process.pid}`
    const profile = pathToFileURL(join(this.#folder, 'profile')).href
    const options = ['--headless', '--norestore', '--nologo', `-env:UserInstallation=${profile}`, `--accept=pipe,name=${pipe};urp;`]
    // A group of its own: the program starts another, which would outlive it.
    this.#program = spawn('soffice', options, { stdio: 'ignore', detached: true })
    this.#bridge = spawn(pythonWithUno(), [BRIDGE, pipe], { stdio: ['pipe', 'pipe', 'inherit'] })
    this.#answers = createInterface({ input: this.#bridge.stdout! })[Symbol.asyncIterator]()
  }

  /** The text of a document as the program shows it. Fails when the program does not open it. */
  async textOf(bytes: Uint8Array, extension: string): Promise<string> {
    return (await this.#ask(bytes, extension)).text!
  }

  /** The cells of a workbook by the names of its sheets, row by row from the first cell, all formulas calculated anew. */
  async cellsOf(bytes: Uint8Array, extension: string): Promise<OfficeCells> {
    return (await this.#ask(bytes, extension)).cells!
  }

  /** Where formulas, names, rules and tables point to after the program itself has inserted or removed rows or columns. */
  async referencesOf(bytes: Uint8Array, changes: readonly LineChange[] = []): Promise<OfficeReferences> {
    const asked = changes.flatMap(({ sheetName, kind, index, count }) => [sheetName, kind, index, count])
    return (await this.#ask(bytes, 'xlsx', ['references', ...asked])).references!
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
    if (this.#program.pid !== undefined) process.kill(-this.#program.pid)
    rmSync(this.#folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
  }
}

/** Only the system's own Python has the module that speaks to the office program; others may come first on the path. */
function pythonWithUno(): string {
  const found = execFileSync('which', ['-a', 'python3'], { encoding: 'utf8' }).trim().split('\n')
  const python = found.find(path => spawnSync(path, ['-c', 'import uno']).status === 0)
  if (!python) throw new Error('no python3 with the module "uno"')
  return python
}
