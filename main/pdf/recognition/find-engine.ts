// The programs that read the text of scanned pages: one of our own, where the system comes with text recognition, else Tesseract.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Lang } from '../../../common'
import type { OcrEngine } from '../layout'
import { createHelperOcrEngine } from './helper'
import { createTesseractEngine } from './tesseract'

const HELPERS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'vision-ocr', win32: 'win-ocr.exe' }

/** Nothing where no such program is installed. */
export function findOcrEngine(folder: string, lang: Lang): OcrEngine | undefined {
  const helper = HELPERS[process.platform]
  const path = helper && join(folder, helper)
  return path && existsSync(path) ? createHelperOcrEngine(path) : createTesseractEngine(lang)
}
