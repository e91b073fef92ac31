// What the dialog about the program asks.

import { channelTable, form } from '../../../runtime/channel-table'

export interface NoticesSummary {
  packages: number
  fonts: number
  /** By number of packages; "other" comes last. */
  licenses: { license: string; count: number }[]
  /** The packages that the dialog names. */
  components: Record<string, { version: string; license: string }>
}

export const KESTRO_NOTICES = channelTable('kestro-notices', {
  requests: {
    /** Null when the file of notices is missing. */
    summary: form<() => NoticesSummary | null>(),
    /** With the program that the system has for it. */
    openFullList: form<() => boolean>(),
    openTerms: form<() => void>(),
  },
  /** The user has asked for the dialog in a menu. */
  events: { show: form<undefined>() },
})

/** The program under all others, as the file of notices calls it. */
export const PLATFORM_PACKAGE = 'node'

/** The principal libraries of each area, by the names that the file of notices has for them. */
export const FEATURED_GROUPS = [
  { id: 'interface', components: { react: 'React', 'react-dom': 'React DOM' } },
  { id: 'documents', components: { 'prosemirror-view': 'ProseMirror View', 'prosemirror-model': 'ProseMirror Model' } },
  { id: 'sheets', components: { '@e965/xlsx': 'SheetJS' } },
  { id: 'pdf', components: { '@embedpdf/pdfium': 'PDFium', '@pdfme/pdf-lib': 'pdf-lib' } },
  { id: 'text', components: { harfbuzzjs: 'HarfBuzz', temml: 'Temml', 'markdown-it': 'markdown-it' } },
  { id: 'service', components: { undici: 'Undici', ws: 'ws', zod: 'Zod' } },
] as const satisfies { id: string; components: Record<string, string> }[]
