/** The few codes of the system that mean the same wherever they come from, with the words for them (`common/texts`). */
export const SYSTEM_FAILURES = {
  ENOSPC: 'diskFull',
  EDQUOT: 'diskFull',
  EACCES: 'noWriteAccess',
  EPERM: 'noWriteAccess',
  EROFS: 'noWriteAccess',
  ERR_FS_FILE_TOO_LARGE: 'fileTooLarge',
} as const
