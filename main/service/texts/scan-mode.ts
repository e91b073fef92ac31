// Whether files are sent to the service for their text without asking the user.

import { readAppSettings, writeAppSetting } from '../../files'
import type { ScanMode } from '../records/document-text'

const SCAN_MODE_KEY = 'kestroScanMode'

export function readScanMode(settingsPath: string): ScanMode {
  return modeOf(readAppSettings(settingsPath)[SCAN_MODE_KEY])
}

/** Answers what counts from now on. */
export function writeScanMode(settingsPath: string, mode: unknown): ScanMode {
  writeAppSetting(settingsPath, SCAN_MODE_KEY, modeOf(mode))
  return modeOf(mode)
}

function modeOf(value: unknown): ScanMode {
  return value === 'ask' ? 'ask' : 'auto'
}
