// What a caller can do wrong in a save.

import { CodedError } from '../../../../common'

export class DocxSaveError extends CodedError<'block-index' | 'chart' | 'image-type' | 'story'> {}
