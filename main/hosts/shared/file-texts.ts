// What every editor's host says of files that it reads and writes, in every language.

import { createI18n, errorCode, getUiLang, joinTables, makeTables, type TextParams } from '../../../common'
import { appMenuLabels, failureText } from '../../shell'
import { wordsOf, type HostWords } from '../../texts'

export type FileTextKey = keyof HostWords['files'] | keyof (typeof SHARED)['en']

const SHARED = makeTables(lang => {
  const { save, cancel, overwrite, saveAs, exportPdf } = appMenuLabels(lang)
  return { btnSave: save, btnCancel: cancel, btnOverwrite: overwrite, dlgSaveAs: saveAs, dlgExportPdf: exportPdf }
})

const TEXTS = wordsOf('files')

const translate = createI18n(joinTables(TEXTS, SHARED))

export function tFiles(key: FileTextKey, params?: TextParams): string {
  return translate(getUiLang(), key, params)
}

/** In the user's words: what the system says names the path and the call. */
export function readFailureText(error: unknown, name?: string): string {
  if (!/^E[A-Z]+$/.test(errorCode(error) ?? '')) return failureText(error)
  return name === undefined ? tFiles('errUnreadable') : `${name}: ${tFiles('errUnreadable')}`
}
