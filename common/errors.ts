// Failures that a caller can tell apart: each feature derives its own class from CodedError with the list of its codes.

/** `class ZipError extends CodedError<'damaged' | 'too-large'> {}`; the detail is for the log, not for the user. */
export class CodedError<Code extends string = string> extends Error {
  readonly code: Code
  /** What it is about, such as the name of a table, for whoever words it for the user. */
  readonly about: string | undefined

  constructor(code: Code, detail?: string, options?: ErrorOptions & { about?: string | undefined }) {
    super(detail ?? code, options)
    this.name = new.target.name
    this.code = code
    this.about = options?.about
  }
}

/**
 * What was to replace a file has been read back and would lose something. "unreadable": it cannot be opened; "incomplete": it does not
 * hold what it should.
 */
export class UnsoundFileError extends CodedError<'unreadable' | 'incomplete'> {}

/** Its message is a sentence for the user, in his language. Those of other errors are for the log. */
export class ToldError extends CodedError<'told'> {
  constructor(sentence: string, options?: ErrorOptions) {
    super('told', sentence, options)
  }
}

/** What the user may read of a failure; nothing of one that nobody foresaw. */
export function toldText(thrown: unknown): string | undefined {
  return errorCode(thrown) === 'told' ? errorText(thrown) : undefined
}

/** The text of anything that was thrown; libraries throw bare strings too. */
export function errorText(thrown: unknown): string {
  return thrown instanceof Error ? thrown.message : String(thrown)
}

/** The code of a coded or file-system error, if it has one. */
export function errorCode(thrown: unknown): string | undefined {
  const code = thrown instanceof Error ? (thrown as { code?: unknown }).code : undefined
  return typeof code === 'string' ? code : undefined
}
