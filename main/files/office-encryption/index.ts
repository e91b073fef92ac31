export { MAX_PASSWORD_LENGTH, OfficeDecryptError, decryptOfficeFile, encryptOfficeFile, isEncryptedOfficeFile } from './office-encryption'
