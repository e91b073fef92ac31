// Styles of generated pages, which the user keeps for other decks.

import { mkdir, readFile, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { ToldError, recordOf, textOf } from '../../../common'
import { writeFileAtomic } from '../../files'
import type { StyleTemplate } from './channels'
import { tSlides } from '../texts'

const MAX_NAME = 64
const UNSAFE = /[/\\:*?"<>|]/g

/** One file for each, named after it. */
export class StyleTemplates {
  constructor(private readonly folder: string) {}

  async save({ name, ...template }: StyleTemplate): Promise<void> {
    const safeName = name.replace(UNSAFE, '_').slice(0, MAX_NAME)
    if (safeName === '') throw new ToldError(tSlides('errTplNameInvalid'))
    await mkdir(this.folder, { recursive: true })
    await writeFileAtomic(join(this.folder, `${safeName}.json`), JSON.stringify({ name: safeName, ...template }, null, 2))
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
