// The families that the program can fetch, as `tools/font-catalog.ts` finds them in the folder that the download server serves.
// Empty until that server exists.

import type { SubstScript } from '../text-metrics'

export interface FontCatalogFile {
  style: 'regular' | 'bold' | 'italic' | 'boldItalic'
  /** The name on the server and in the store. */
  file: string
  /** 64 lower-case hexadecimal digits. */
  sha256: string
  bytes: number
}

export interface FontCatalogEntry {
  family: string
  script: 'latin' | SubstScript
  files: readonly FontCatalogFile[]
}

export const FONT_CATALOG: readonly FontCatalogEntry[] = []
