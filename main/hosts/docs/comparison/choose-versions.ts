// Two versions, from wherever the user names them: then a new tab shows what has changed between them.

import { basename, dirname, join } from 'node:path'
import { bytes } from '../../../../common'
import type { AppWindow, Page } from '../../../../runtime/types'
import { tm, type EditorShell } from '../../../shell'
import { readFileStatus } from '../../shared'
import { DOCS } from '../channels'
import type { ComparedVersions, NewDocument, Version } from '../docs-view'
import { tDocs } from '../texts'
import { titleOfVersions } from './compared-document'

/** Long documents take a while. */
const READ_PATIENCE_MS = 60_000

/** With one file, the user chooses the other. */
export async function compareFiles(shell: EditorShell, window: AppWindow | undefined, paths: readonly string[]): Promise<void> {
  const [first, given] = paths.map(path => ({ name: basename(path), path }))
  const second = given ?? (first && (await chooseFile(shell, dirname(first.path))))
  if (first && second) await compare(shell, window, first, second)
}

/** `document` is what a page shows of its document, with all that is not saved. */
export async function compareWithFile(shell: EditorShell, page: Page, document: Version): Promise<void> {
  const second = await chooseFile(shell, await shell.fileDialogs.folderFor(page))
  // The document's own file holds what was saved last.
  if (second && second.path === document.path) await openComparison(shell, { old: second, now: document })
  else if (second) await compare(shell, page.window, document, second)
}

async function compare(shell: EditorShell, window: AppWindow | undefined, first: Version, second: Version): Promise<void> {
  const [one, other] = [await asShown(shell, first), await asShown(shell, second)]
  const versions = await inOrder(shell, window, one, other)
  if (versions) await openComparison(shell, versions)
}

export async function openComparison(shell: EditorShell, { old, now }: ComparedVersions): Promise<void> {
  const versions = { old, now: await asShown(shell, now) }
  await shell.documents.openTab('docs', { title: titleOfVersions(versions), content: { versions } satisfies NewDocument })
}

/** Who has a file open means it as he sees it. */
async function asShown(shell: EditorShell, version: Version): Promise<Version> {
  const [page] = version.path === undefined || version.bytes ? [] : await shell.documents.unsavedPages(version.path)
  const shown = await page?.ask(DOCS.questions.shownDocument, { check: bytes, patienceMs: READ_PATIENCE_MS })
  return shown ? { ...version, bytes: shown } : version
}

/** The other version lies beside the first, as a rule. */
async function chooseFile(shell: EditorShell, startPath: string): Promise<Version | undefined> {
  const filters = [{ name: tm('filterWord'), extensions: ['docx'] }]
  const [path] = await shell.fileDialogs.open({ title: tm('compareRevisions'), startPath, filters })
  return path === undefined ? undefined : { name: basename(path), path }
}

/** Only the user knows which came first: a file that was sent back may bear any date. */
async function inOrder(
  { runtime }: EditorShell,
  window: AppWindow | undefined,
  first: Version,
  second: Version,
): Promise<ComparedVersions | undefined> {
  const timeOf = async ({ path, bytes }: Version): Promise<number> => (!bytes && path && (await readFileStatus(path))?.mtimeMs) || Infinity
  const times = await Promise.all([first, second].map(timeOf))
  const isSameName = first.name === second.name
  const answer = await runtime.dialogs.message(window, {
    type: 'question',
    message: tDocs('olderVersion'),
    detail: tDocs('olderVersionDetail'),
    buttons: [...[first, second].map(({ name, path }) => (isSameName && path ? join(basename(dirname(path)), name) : name)), tm('cancel')],
    defaultButton: times[1]! < times[0]! ? 1 : 0,
    cancelButton: 2,
  })
  if (answer > 1) return undefined
  return answer === 0 ? { old: first, now: second } : { old: second, now: first }
}
