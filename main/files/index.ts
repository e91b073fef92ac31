export {
  copyToFreeName,
  followLinks,
  removeInterruptedWrites,
  renamePatiently,
  writeFileAtomic,
  writeFileAtomicSync,
  type AtomicWriteOptions,
} from './atomic-write'
export { isStateFileDamaged, readStateFile, writeStateFile } from './state-file'
export { SETTINGS_FILE_NAME, readAppSettings, writeAppSetting, writeAppSettings } from './settings'
export { GivenFiles } from './given-files'
export { KnownFiles } from './known-files'
export { createFirstFree, pathExists, withNewFile, writeNewFile } from './free-places'
export { nameUntitled } from './name-untitled'
export { extensionOf, kestroSafeFileName, nameFromOutside, nameFromTitle } from './names'
export { processCaller } from './process-call'
export { KeptWorker, answerWorkerCalls, ownerCaller } from './kept-worker'
export { answerWorkerCall, reportProgress, workerCaller, type WorkerCaller } from './worker-call'
export { readPlainFile } from './read-plain-file'
export { readWholeFile } from './read-whole-file'
export { sharedBytes } from './shared-bytes'
export { removeOldFiles } from './old-files'
export { ownTemporaryFolder } from './own-folder'
export { Turns } from './turns'
export { drivePlaceIn, makeUserFolder } from './user-folders'
export { SecretFile, type SecretKeeper } from './secret-file'
