// The user's settings that the shell itself reads: language, theme, and the folder for new documents.

import { constants } from 'node:fs'
import { access } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import { ToldError, activeBrand, isLang, normalizeLang, setUiLang, type Lang } from '../../common'
import { SETTINGS_FILE_NAME, makeUserFolder, readAppSettings, writeAppSetting } from '../files'
import { isTheme, type Theme } from './channels'
import { writeFailureText } from './failure-text'
import { tm } from './texts'

/** Language and theme are read once. A change that cannot be stored fails and changes nothing, so that it can be tried again. */
export class UserSettings {
  readonly path: string
  #lang?: Lang
  #theme?: Theme

  constructor(
    userDataFolder: string,
    private readonly documentsFolder: string,
  ) {
    this.path = join(userDataFolder, SETTINGS_FILE_NAME)
  }

  /** The language of everything that the program shows. Must be asked before the first text is needed. */
  currentLang(): Lang {
    if (!this.#lang) {
      const fromEnvironment = process.env.DOVETRAIL_LANG
      const stored = readAppSettings(this.path).language
      this.#lang = fromEnvironment ? normalizeLang(fromEnvironment) : isLang(stored) ? stored : activeBrand().defaultLanguage
      setUiLang(this.#lang)
    }
    return this.#lang
  }

  persistLang(lang: Lang): void {
    this.#store('language', lang)
    this.#lang = lang
    setUiLang(lang)
  }

  currentTheme(): Theme {
    if (!this.#theme) {
      const stored = readAppSettings(this.path).theme
      this.#theme = isTheme(stored) ? stored : 'system'
    }
    return this.#theme
  }

  persistTheme(theme: Theme): void {
    this.#store('theme', theme)
    this.#theme = theme
  }

  /** The user's choice while it can be used, else a folder of the program's own among the documents. */
  async configuredDefaultSaveDir(): Promise<string> {
    const configured = readAppSettings(this.path).defaultSaveDir
    if (typeof configured === 'string' && isAbsolute(configured) && (await isUsableSaveDir(configured))) return configured
    const fallback = join(this.documentsFolder, activeBrand().productName)
    await makeUserFolder(fallback)
    return fallback
  }

  persistDefaultSaveDir(folder: string): void {
    this.#store('defaultSaveDir', folder)
  }

  get isOnboardingSeen(): boolean {
    return readAppSettings(this.path).onboardingSeen === true
  }

  persistOnboardingSeen(): void {
    this.#store('onboardingSeen', true)
  }

  /** The page shows the failure to the user as it stands. */
  #store(key: string, value: unknown): void {
    try {
      writeAppSetting(this.path, key, value)
    } catch (error) {
      throw new ToldError(tm('errSettingNotSaved', { reason: writeFailureText(error) }), { cause: error })
    }
  }
}

/** Creates the folder when it is missing. */
export async function isUsableSaveDir(folder: string): Promise<boolean> {
  try {
    await makeUserFolder(folder)
    await access(folder, constants.W_OK)
    return true
  } catch {
    return false
  }
}
