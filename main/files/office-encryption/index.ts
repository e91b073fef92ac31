export {
  MAX_PASSWORD_LENGTH,
  OfficeDecryptError,
  decryptOfficeFile,
  decryptOpenWorkbook,
  encryptOfficeFile,
  hashDocumentPassword,
  isEncryptedOfficeFile,
  knownPassword,
} from './office-encryption'
