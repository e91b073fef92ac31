// What pages learn of passwords.

/** The hash of the password that a document asks for before it may be changed, as the document has it. Hash and salt are base64. */
export interface DocumentPasswordHash {
  hash: string
  salt: string
  spinCount: number
  /** Which hash it is, by the number that the format gives it. */
  algorithmSid: number
}
