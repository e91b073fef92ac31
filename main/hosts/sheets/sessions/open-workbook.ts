// From the tab's document to a workbook that the helper has open: files of other kinds are converted, and unsaved work is offered.

import { readFile, writeFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { ToldError, errorCode, getUiLang, oneOf, type Lang } from '../../../../common'
import { extensionOf } from '../../../files'
import { isCompoundFile } from '../../../files/compound/signature'
import { decryptOpenWorkbook, isEncryptedOfficeFile } from '../../../files/office-encryption'
import { readFailureText, sha256Hex, soundPackage, tFiles, type DiskState } from '../../shared'
import { tm } from '../../../shell'
import type { WorkbookFile, WorkbookRefusal, WorkbookSaveRequest, WorkbookWarning } from '../../../xlsx/contract'
import { blankXlsxBuffer } from '../../../xlsx/csv'
import { SHEETS, type RecoveryAnswer } from '../channels'
import type { OpenWorkbook, SheetsContext, SheetsView } from '../context'
import { inCsvWorker } from '../in-csv-worker'
import { makeWorkbook, toldRefusal } from '../saving/make-workbook'
import { packRequest } from '../saving/packed-request'
import { convertWorkbook } from './convert-workbook'
import { closeAllSessions, openSession, systemShortDate } from './sessions'
import { tSheets } from '../texts'

interface Source {
  format: OpenWorkbook['format']
  /** SHA-256 of the copy. */
  digest: string | Promise<string>
  isRestored?: boolean
  /** What a text file says, with its unsaved work. */
  text?: Uint8Array
  warnings?: readonly WorkbookWarning[]
}

const ZIP_SIGNATURE = Buffer.from('PK\u0003\u0004')

const START_BYTES = 512

/** In bytes of one worksheet's text. */
const MAX_AUTOMATIC_RECOVERY_WORKSHEET_XML_BYTES = 64 * 1024 * 1024

/** The page has loaded, maybe anew after a crash. */
export async function openWorkbook(context: SheetsContext, view: SheetsView): Promise<WorkbookFile> {
  view.workbook = undefined
  view.pendingEdits = 0
  await closeAllSessions(context, view)
  const opened = await openSource(context, view).catch((error: unknown) => {
    throw new ToldError(openFailureText(error, view.path), { cause: error })
  })
  const { format, isRestored = false, text, warnings = [], session, file } = opened
  const hasRecovery = file.sheets.every(({ sourceXmlBytes = 0 }) => sourceXmlBytes <= MAX_AUTOMATIC_RECOVERY_WORKSHEET_XML_BYTES)
  view.workbook = {
    session,
    format,
    isRestored,
    hasRecovery,
    ...(text && { csv: { sheetId: file.sheets[0]!.id, original: text } }),
  }
  if (view.path) context.shell.documents.shown(view.page, view.path)
  return describeWorkbook(view, { ...file, warnings: [...(file.warnings ?? []), ...warnings] })
}

async function openSource(context: SheetsContext, view: SheetsView): Promise<Source & Awaited<ReturnType<typeof openSession>>> {
  const snapshotPath = context.copies.newPlace(view.page.id)
  const source = await readSource(context, view, snapshotPath).catch(async (error: unknown) => {
    await context.copies.remove(snapshotPath)
    throw error
  })
  return { ...source, ...(await openSession(context, view, snapshotPath, source.digest)) }
}

function openFailureText(error: unknown, path = ''): string {
  const name = basename(path)
  const code = errorCode(error)
  if (code === 'not-a-workbook') return tSheets('errNotWorkbook', { name })
  if (code === 'no-rows') return tSheets('errNoRows')
  if (code === 'password') return tSheets('errPassword', { name })
  if (code === 'damaged') return tFiles('errDamaged', { name })
  if (code === 'too-large') return tSheets('errTooLarge')
  return readFailureText(error, name)
}

/** Reads and calculations go by its positions; saves do not know of it. */
export async function openDraft(
  context: SheetsContext,
  view: SheetsView,
  asked: WorkbookSaveRequest,
): Promise<WorkbookFile | { refused: WorkbookRefusal }> {
  const request = await packRequest(view, asked)
  const made = await makeWorkbook(context, view, request).catch((error: unknown) => ({ refused: toldRefusal(error) }))
  if ('refused' in made) return made
  const { snapshotPath } = made
  const { file } = await openSession(context, view, snapshotPath, sha256Hex(await readFile(snapshotPath)))
  return describeWorkbook(view, file)
}

/** What the page has to know of the user's file. */
export function describeWorkbook({ path, workbook }: SheetsView, file: WorkbookFile): WorkbookFile {
  const { format, isRestored, hasRecovery } = workbook!
  return {
    ...file,
    name: path === undefined ? tm('untitledSheet') : basename(path),
    path,
    needsSaveAs: path === undefined || format === 'old',
    ...(format === 'csv' && { csvPath: path }),
    restoredFromRecovery: isRestored,
    automaticRecoveryDisabled: !hasRecovery,
  }
}

async function readSource(context: SheetsContext, view: SheetsView, snapshotPath: string): Promise<Source> {
  const { path } = view
  const keep = async (bytes: Uint8Array): Promise<void> => writeFile(snapshotPath, bytes, { mode: 0o600, flag: 'wx' })
  if (path === undefined) {
    const draft = await view.file.readDraft()
    // The copy of a text file whose file has gone.
    const restored = draft && (isZip(draft) ? draft : (await workbookOfText(context, draft)).workbook)
    const bytes = restored ?? (await blankXlsxBuffer(tSheets('firstSheet')))
    await keep(bytes)
    return { format: 'workbook', digest: sha256Hex(bytes), isRestored: restored !== undefined }
  }

  const found = await view.file.read()
  if (!found) throw new ToldError(tm('errMissing'))
  const { bytes, state } = found
  const extension = extensionOf(path)
  const restored = await offerWork(view, path, state)
  const isRestored = restored !== undefined
  // Portals give the names of other kinds to their files: what a workbook is, it tells itself.
  const isPackage = isZip(bytes) || isEncryptedOfficeFile(bytes)
  const isOld = isCompoundFile(bytes) && !isPackage
  if (extension === 'csv' && !isPackage && !isOld) {
    const text = restored ?? bytes
    const { workbook, warnings } = await workbookOfText(context, text)
    await keep(workbook)
    return { format: 'csv', digest: sha256Hex(workbook), isRestored, text, warnings }
  }
  const format = isOld || extension === 'xls' || extension === 'csv' ? 'old' : 'workbook'
  if (format === 'old' && !isPackage && !restored) {
    // Old workbooks have many bytes of zero from the start on.
    const exported = bytes.subarray(0, START_BYTES).includes(0)
      ? undefined
      : await inCsvWorker('exportToWorkbook', bytes, ...textWriting(context))
    if (exported) {
      await keep(exported.workbook)
      return { format, digest: sha256Hex(exported.workbook), warnings: exported.warnings }
    }
    const warnings = await convertOldWorkbook(context, view, { path, bytes, targetPath: snapshotPath })
    return { format, digest: sha256Hex(await readFile(snapshotPath)), warnings }
  }
  const other = restored ?? (await workbookWithin(bytes, extension))
  await keep(other ?? bytes)
  return { format, digest: other ? sha256Hex(other) : state.hash, isRestored }
}

function isZip(bytes: Uint8Array): boolean {
  return ZIP_SIGNATURE.equals(bytes.subarray(0, ZIP_SIGNATURE.length))
}

/** Where the file itself is not the workbook. */
async function workbookWithin(bytes: Uint8Array, extension: string): Promise<Uint8Array | undefined> {
  // Desktops make a new workbook as a file without a byte. One for macros would be another kind of package.
  if (bytes.length === 0 && extension === 'xlsx') return blankXlsxBuffer(tSheets('firstSheet'))
  return isEncryptedOfficeFile(bytes) ? decryptOpenWorkbook(bytes) : undefined
}

function workbookOfText(context: SheetsContext, text: Uint8Array): Promise<{ workbook: Uint8Array; warnings: WorkbookWarning[] }> {
  return inCsvWorker('toWorkbook', text, ...textWriting(context))
}

/** In how he writes, where the text does not tell. */
function textWriting(context: SheetsContext): [charset: string | undefined, sheetName: string, shortDate: string, lang: Lang] {
  const lang = getUiLang()
  return [legacyCsvCharset(lang), tSheets('firstSheet'), systemShortDate(context), lang]
}

async function convertOldWorkbook(
  { helper, copies }: SheetsContext,
  { page }: SheetsView,
  { path, bytes, targetPath }: { path: string; bytes: Uint8Array; targetPath: string },
): Promise<readonly WorkbookWarning[]> {
  const convert = async (from: string): Promise<readonly WorkbookWarning[]> =>
    (await convertWorkbook(helper.binaryPath, { path: from, targetPath })).warnings
  try {
    return await convert(path)
  } catch (error) {
    const decrypted = errorCode(error) === 'password' ? await decryptOpenWorkbook(bytes) : undefined
    if (!decrypted) throw error
    const copy = copies.newPlace(page.id)
    try {
      await writeFile(copy, decrypted, { mode: 0o600, flag: 'wx' })
      return await convert(copy)
    } finally {
      await copies.remove(copy)
    }
  }
}

/** What an earlier session, or a crashed page, has left unsaved, if the user wants it back. The page asks. */
function offerWork({ file, page }: SheetsView, path: string, state: DiskState): Promise<Uint8Array | undefined> {
  return file.recover(state, {
    // The copy of a text file is a text, too.
    read: async copy => (extensionOf(path) === 'csv' ? copy : soundPackage(copy)),
    ask: async (isFileNewer, savedAtMs) => {
      const question = tFiles(isFileNewer ? 'autosaveOlderBody' : 'autosaveFoundBody')
      const offer = {
        title: tFiles('autosaveFoundTitle'),
        // An old workbook is never written, nor is the work of others.
        body: isFileNewer || extensionOf(path) === 'xls' ? question : `${question} ${tSheets('restoreOverwrites')}`,
        restoreLabel: tFiles('autosaveRestore'),
        discardLabel: tFiles('autosaveDiscard'),
        fileName: basename(path),
        savedAtMs,
      }
      const check = oneOf<RecoveryAnswer>('restore', 'discard', 'later')
      return (await page.ask(SHEETS.questions.restoreWork, { check }, offer)) ?? 'later'
    },
  })
}

/** In which older programs write their texts. */
const LEGACY_CSV_CHARSETS: Partial<Record<Lang, string>> = {
  zh: 'gb18030',
  'zh-TW': 'big5',
  ja: 'shift_jis',
  ko: 'euc-kr',
  ru: 'windows-1251',
  he: 'windows-1255',
  ar: 'windows-1256',
  th: 'windows-874',
  ...Object.fromEntries(['en', 'fr', 'de', 'es', 'id', 'pt', 'it', 'pl', 'nl', 'ms'].map(lang => [lang, 'windows-1252'])),
}

export function legacyCsvCharset(lang: Lang): string | undefined {
  return LEGACY_CSV_CHARSETS[lang]
}
