// Comments, whichever way a presentation writes them.

export interface CommentAuthor {
  name: string
  initials: string
}

export interface CommentRef {
  authorId: number
  /** Counts the comments of this author in the whole presentation. */
  idx: number
}

export interface SlideComment extends CommentRef {
  author: string
  initials: string
  /** As written, mostly an ISO date. */
  dt: string
  text: string
  /** To the comment before it, or before other replies. */
  isReply?: true
}
