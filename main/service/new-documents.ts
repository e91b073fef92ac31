// The user's own word on new documents: how they look, and whose name stands in them.

import { userInfo } from 'node:os'
import { shapeDocumentDefaults, type DocumentDefaults } from '../../common/service-input'
import { readAppSettings, writeAppSetting } from '../files'
import { profileName } from './profile'

const DOCUMENT_DEFAULTS_SETTING_KEY = 'kestroDocumentDefaults'
const AUTHOR_MAX = 255

/** Nothing while the user leaves it to the program. */
export function readDocumentDefaultsSetting(settingsPath: string): DocumentDefaults | null {
  return shapeDocumentDefaults(readAppSettings(settingsPath)[DOCUMENT_DEFAULTS_SETTING_KEY])
}

/** Null leaves it to the program again. False when nothing in the record is usable, or it could not be written. */
export function writeDocumentDefaultsSetting(settingsPath: string, value: unknown): boolean {
  const defaults = shapeDocumentDefaults(value)
  if (value !== null && !defaults) return false
  try {
    writeAppSetting(settingsPath, DOCUMENT_DEFAULTS_SETTING_KEY, defaults)
    return true
  } catch (error) {
    console.warn('[kestro] the look of new documents could not be stored:', error)
    return false
  }
}

/** The signed-in user's name, else that of his account on this computer. */
export function lawyerAuthorName(userDataFolder: string): string | null {
  return (profileName(userDataFolder) || accountName()).slice(0, AUTHOR_MAX) || null
}

/** Some systems run programs for users without a name. */
function accountName(): string {
  try {
    return userInfo().username.trim()
  } catch {
    return ''
  }
}
