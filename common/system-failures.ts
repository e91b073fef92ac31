/** The few codes of the system that mean the same wherever they come from, with the words for them (`common/texts`). */
export const SYSTEM_FAILURES = {
  ENOSPC: 'diskFull',
  EDQUOT: 'diskFull',
  EACCES: 'noWriteAccess',
  EPERM: 'noWriteAccess',
  EROFS: 'noWriteAccess',
  ERR_FS_FILE_TOO_LARGE: 'fileTooLarge',
  // Its files are others now, and what is loaded when it is first used is not among them.
  ERR_MODULE_NOT_FOUND: 'programUpdated',
} as const
