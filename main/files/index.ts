export { writeFileAtomic, writeFileAtomicSync, type AtomicWriteOptions } from './atomic-write'
export { isStateFileDamaged, readStateFile, writeStateFile } from './state-file'
export { SETTINGS_FILE_NAME, readAppSettings, writeAppSetting, writeAppSettings, type AppSettings } from './settings'
export { cutToBytes, kestroSafeFileName, uniquePathIn } from './names'
