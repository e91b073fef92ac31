// Everything that writes files of the user, each as one row.

import { join } from 'node:path'
import { SETTINGS_FILE_NAME, readAppSettings, writeAppSetting } from '../../main/files'
import { SECOND_WRITERS } from './writers/again'
import { NOTE_WRITERS } from './writers/notes'
import { PASSWORD_WRITERS } from './writers/passwords'
import { PDF_WRITERS } from './writers/pdf'
import { PRESENTATION_WRITERS } from './writers/presentations'
import { PROJECT_WRITERS } from './writers/projects'
import { WORD_WRITERS } from './writers/word'
import { WORKBOOK_WRITERS } from './writers/workbooks'
import type { Writer } from './writers/writer'

export const WRITERS: readonly Writer[] = [
  {
    name: 'a setting',
    async begin({ runtime }) {
      const path = join(runtime.program.folders.userData, SETTINGS_FILE_NAME)
      writeAppSetting(path, 'language', 'pt')
      return async () => writeAppSetting(path, 'theme', 'dark')
    },
    find: async ({ runtime }) => readAppSettings(join(runtime.program.folders.userData, SETTINGS_FILE_NAME)),
  },
  ...WORD_WRITERS,
  ...PASSWORD_WRITERS,
  ...NOTE_WRITERS,
  ...WORKBOOK_WRITERS,
  ...PRESENTATION_WRITERS,
  ...PDF_WRITERS,
  ...PROJECT_WRITERS,
  ...SECOND_WRITERS,
]
