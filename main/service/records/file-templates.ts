// Word documents that the user keeps as templates on this computer.

import type { FILE_TEMPLATE_CATEGORIES, FILE_TEMPLATE_KINDS } from '../../../common/service-input'

export type FileTemplateCategory = (typeof FILE_TEMPLATE_CATEGORIES)[number]
export type FileTemplateKind = (typeof FILE_TEMPLATE_KINDS)[number]

export interface FileTemplateInput {
  title: string
  description: string
  category: FileTemplateCategory
  kind: FileTemplateKind | null
}

export interface FileTemplateMeta extends FileTemplateInput {
  id: string
  /** The file that it was made from. */
  sourceName: string
  size: number
  addedAt: string
  updatedAt: string
}

export interface FileTemplateEntry extends FileTemplateMeta {
  isDefault: boolean
}

export type FileTemplateErrorCode =
  | 'not-docx'
  | 'encrypted'
  | 'too-large'
  | 'not-found'
  | 'canceled'
  /** The tab shows no file yet. */
  | 'no-file'
  | 'not-signed-in'
  | 'failed'

export type FileTemplateResult<Value> = { ok: true; value: Value } | { ok: false; code: FileTemplateErrorCode }
