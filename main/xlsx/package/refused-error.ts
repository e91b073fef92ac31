import { CodedError } from '../../../common'
import type { WorkbookRefusal } from '../contract'

/** Refuses a change, and nothing of the save is written. The sentence is for the log; a page has its own words for the refusal. */
export class RefusedError extends CodedError<WorkbookRefusal['code']> {
  constructor(detail: string, { code, about }: WorkbookRefusal = { code: 'not-taken' }, options?: ErrorOptions) {
    super(code, detail, { ...options, about })
  }

  get refusal(): WorkbookRefusal {
    return { code: this.code, ...(this.about !== undefined && { about: this.about }) }
  }
}
