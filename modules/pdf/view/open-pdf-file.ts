// From the tab's file to its pages on the screen, through a password if need be.

import type { PdfApi } from '../../../bridge'
import { errorText, fileNameOf } from '../../../common'
import { PdfReadError, startReader } from '../engine/reader'
import { PageTexts } from '../reading/page-texts'
import { createViewState, type PdfDesk } from './desk'

export type Opening =
  | { state: 'open'; desk: PdfDesk }
  | { state: 'protected'; name: string; isRefused: boolean; tryPassword: (password: string) => Promise<Opening> }
  | { state: 'failed'; reason: string }

export async function openPdf(api: PdfApi): Promise<Opening> {
  // It starts while the file is on its way.
  const reader = startReader()
  try {
    const { path, bytes } = await api.readFile()
    const name = fileNameOf(path)
    const open = async (password?: string): Promise<Opening> => {
      try {
        const pdf = await reader.ask<'open'>({ do: 'open', bytes, password })
        return { state: 'open', desk: { api, reader, pdf, name, texts: new PageTexts(reader), view: createViewState() } }
      } catch (error) {
        if (!(error instanceof PdfReadError) || error.code !== 'password-required') return failed(error)
        return { state: 'protected', name, isRefused: password !== undefined, tryPassword: open }
      }
    }
    return await open()
  } catch (error) {
    return failed(error)
  }
}

function failed(error: unknown): Opening {
  console.error('The document could not be opened.', error)
  return { state: 'failed', reason: errorText(error) }
}
