import { CodedError } from '../../../common'

export type DeckErrorCode =
  | 'too-many-parts'
  | 'part-too-large'
  | 'package-too-large'
  | 'no-presentation'
  | 'malformed-presentation'
  | 'malformed-slide'

/** Why a file is no presentation that can be opened. */
export class DeckError extends CodedError<DeckErrorCode> {}
