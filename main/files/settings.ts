// "app-settings.json": one flat record of the user's settings, shared by every part of the main process.

import { readStateFile, writeStateFile } from './state-file'

export const SETTINGS_FILE_NAME = 'app-settings.json'

export type AppSettings = Record<string, unknown>

/** An empty record when there is no file or it holds none. */
export function readAppSettings(path: string): AppSettings {
  const value = readStateFile(path)
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as AppSettings) : {}
}

/** Lays the given keys over the stored ones. Fails with the file system's error and then leaves the file as it was. */
export function writeAppSettings(path: string, settings: AppSettings): void {
  writeStateFile(path, { ...readAppSettings(path), ...settings })
}

export function writeAppSetting(path: string, key: string, value: unknown): void {
  writeAppSettings(path, { [key]: value })
}
