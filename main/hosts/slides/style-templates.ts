// Styles of generated pages, which the user keeps for other decks.

import { mkdir, readFile, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { ToldError, getUiLang, recordOf, textOf } from '../../../common'
import { SHARED_WORDS } from '../../../common/texts'
import type { Dialogs, Page } from '../../../runtime/types'
import { writeFileAtomic } from '../../files'
import type { StyleTemplate } from './channels'
import { tSlides } from '../../slides/texts'

const MAX_NAME = 64
/** Letters of everything that a style says: a description of some pages. All are read whenever the list is shown. */
const MAX_TEXT = 100_000
const UNSAFE = /[/\\:*?"<>|]/g

/** One file for each, named after it. */
export class StyleTemplates {
  constructor(
    private readonly folder: string,
    private readonly dialogs: Dialogs,
  ) {}

  /**
   * The assistant follows a style in other decks. Instructions hidden in this one could have it kept, so the user reads it and decides.
   * False when he does not want it.
   */
  async save(page: Page, { name, ...template }: StyleTemplate): Promise<boolean> {
    const safeName = name.replace(UNSAFE, '_').slice(0, MAX_NAME)
    if (safeName === '') throw new ToldError(tSlides('errTplNameInvalid'))
    if (Object.values(template).join('').length > MAX_TEXT) throw new Error('the style is too long')
    const { save, cancel } = SHARED_WORDS[getUiLang()]
    const message = tSlides('askKeepStyle', { name: safeName })
    const question = { type: 'question', message, detail: template.styleSkill, buttons: [save, cancel] } as const
    const answer = await this.dialogs.message(page.window, { ...question, defaultButton: 1, cancelButton: 1 })
    if (answer !== 0) return false
    await mkdir(this.folder, { recursive: true })
    await writeFileAtomic(join(this.folder, `${safeName}.json`), JSON.stringify({ name: safeName, ...template }, null, 2))
    return true
  }

  /** Files that cannot be read, or hold no style, are left out. */
  async list(): Promise<StyleTemplate[]> {
    const files = (await readdir(this.folder).catch(() => [])).filter(name => name.endsWith('.json'))
    const templates = await Promise.all(files.map(file => this.#read(file)))
    return templates.filter(({ styleSkill }) => styleSkill !== '')
  }

  async #read(file: string): Promise<StyleTemplate> {
    const stored = recordOf(await readFile(join(this.folder, file), 'utf8').then(JSON.parse, () => undefined))
    const [name, topic, createdAt, styleSkill] = [stored.name, stored.topic, stored.createdAt, stored.styleSkill].map(textOf) as [
      string,
      string,
      string,
      string,
    ]
    return { name: name || file.slice(0, -'.json'.length), topic, createdAt, styleSkill }
  }
}
