// The program that reads the text of scanned pages: one for the text recognition of the system, which knows the scripts of its users, where it
// comes with this program; else the one that works everywhere.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { OcrEngine } from '../layout'
import { createHelperOcrEngine } from './helper'

const HELPERS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'vision-ocr', win32: 'win-ocr.exe' }

/** `resources` is the folder of the program's own files. */
export function findOcrEngine(resources: string): OcrEngine {
  const name = HELPERS[process.platform]
  const path = name && join(resources, 'ocr', name)
  return path && existsSync(path)
    ? createHelperOcrEngine(path)
    : createHelperOcrEngine(process.execPath, join(resources, 'native/page-reader.js'))
}
