// The picture of a drawing object, or of a picture placed in a cell.

import { z } from 'zod'
import { nonEmptyText } from './values'

export const workbookMediaRequestSchema = z.strictObject({ sessionId: z.uuid(), visualId: nonEmptyText })
export type WorkbookMediaRequest = z.infer<typeof workbookMediaRequestSchema>

export const workbookMediaResultSchema = z.strictObject({ mediaType: z.string().startsWith('image/'), base64: nonEmptyText })
export type WorkbookMediaResult = z.infer<typeof workbookMediaResultSchema>
