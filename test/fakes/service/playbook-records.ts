// What the service keeps of playbooks and reviews.

import type { PlaybookInput, PlaybookRule } from '../../../common/service-input'
import type { Playbook, PlaybookReviewTask } from '../../../main/service/records/playbooks'

export interface StoredPlaybook extends Omit<PlaybookInput, 'scope' | 'expectedVersion' | 'rules'> {
  id: number
  /** Nobody's when the service offers it. */
  ownerId: number | null
  scope: Playbook['scope']
  /** Oldest first; the last one is the version in force. */
  versions: PlaybookRule[][]
  /** The source's version that a copy follows. */
  followedVersion: number
  contours?: string[]
}

export interface Review extends PlaybookReviewTask {
  ownerId: number
  playbookId: number
  /** How often the task is asked for before it is done. */
  turnsLeft: number
  outcome: NonNullable<PlaybookReviewTask['findings']>
}
