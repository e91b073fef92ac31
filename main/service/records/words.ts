/** One of the words known today, or one that a later version of the service sends; readers have an answer for those too. */
export type WordOf<Known extends string> = Known | (string & {})
