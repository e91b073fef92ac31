// Why a file is refused as a whole.

import { CodedError } from '../../../common'

export class DocxPackageError extends CodedError<
  'too-many-parts' | 'part-too-large' | 'package-too-large' | 'open-document' | 'no-main-part'
> {}
