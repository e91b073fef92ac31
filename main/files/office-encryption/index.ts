export {
  MAX_PASSWORD_LENGTH,
  OfficeDecryptError,
  decryptOfficeFile,
  encryptOfficeFile,
  hashDocumentPassword,
  isEncryptedOfficeFile,
} from './office-encryption'
