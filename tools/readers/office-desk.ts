// The office program of others ends or hangs on some documents: the next one gets a new program.

import { Office } from './office'

export class OfficeDesk {
  readonly #patienceMs: number
  #office: Office | undefined

  /** `patienceMs` is for one question with all that is done for it. */
  constructor(patienceMs: number) {
    this.#patienceMs = patienceMs
  }

  /** Fails when the program does, or answers too late. */
  async ask<Result>(question: (office: Office) => Promise<Result>): Promise<Result> {
    this.#office ??= new Office()
    let timer: NodeJS.Timeout | undefined
    const tooLate = new Promise<never>((_, reject) => {
      timer = setTimeout(() => reject(new Error(`takes longer than ${this.#patienceMs / 1000} seconds`)), this.#patienceMs)
    })
    try {
      return await Promise.race([question(this.#office), tooLate])
    } catch (error) {
      this.close()
      throw error
    } finally {
      clearTimeout(timer)
    }
  }

  close(): void {
    this.#office?.close()
    this.#office = undefined
  }
}
