export { DocxDecryptError, MAX_PASSWORD_LENGTH, decryptDocx, encryptDocx, isEncryptedDocx, prepareRecoveryDocx } from './docx-encryption'
