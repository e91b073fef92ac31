// What can be wrong with a request to the projects; the texts reach the user as they stand.

import { CodedError } from '../../common'

const TEXTS = {
  'bad-id': '[project-store] invalid project or chat id',
  'empty-name': 'Project name cannot be empty',
  'rename-default': 'The default project cannot be renamed',
  'delete-default': 'The default project cannot be deleted',
  missing: 'Project does not exist: ',
  'missing-target': 'Target project does not exist: ',
}

export class ProjectError extends CodedError<keyof typeof TEXTS> {
  constructor(code: keyof typeof TEXTS, projectId = '') {
    super(code, TEXTS[code] + projectId)
  }
}

const STORE_ID = /^(?!\.)[A-Za-z0-9_.-]{1,128}$/

/** Ids are names of folders and files. */
export function isStoreId(value: unknown): value is string {
  return typeof value === 'string' && STORE_ID.test(value)
}
