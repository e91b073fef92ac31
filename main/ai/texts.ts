// What the back end itself says when a request cannot be made or a file cannot be read.

import { createI18n, getUiLang, type StringTables, type TextParams } from '../../common'

type Key =
  | 'errVrxNotLoggedIn'
  | 'errNoApiKey'
  | 'errNoModel'
  | 'errAiBusy'
  | 'errFileLocked'
  | 'errFileTooLarge'
  | 'errFileTimeout'
  | 'errFileDamaged'

const TABLES: StringTables<Key> = {
  en: {
    errVrxNotLoggedIn: 'Not signed in to Ostrivan: click “Sign in to Ostrivan” below, sign in, then retry',
    errNoApiKey: 'No API key configured for {provider}',
    errNoModel: 'No model name configured',
    errAiBusy: 'The AI service is busy right now — please try again in a moment',
    errFileLocked: 'The file has a password',
    errFileTooLarge: 'The file is too large to be read',
    errFileTimeout: 'Reading the file takes too long',
    errFileDamaged: 'The file is damaged',
  },
  pt: {
    errVrxNotLoggedIn:
      'Não tem sessão iniciada no Ostrivan: clique em «Iniciar sessão no Ostrivan» abaixo, inicie sessão e tente novamente',
    errNoApiKey: 'Nenhuma chave de API definida para {provider}',
    errNoModel: 'Nenhum nome de modelo definido',
    errAiBusy: 'O serviço de IA está sobrecarregado de momento — tente novamente daqui a pouco',
    errFileLocked: 'O ficheiro tem palavra-passe',
    errFileTooLarge: 'O ficheiro é demasiado grande para ser lido',
    errFileTimeout: 'A leitura do ficheiro demora demasiado',
    errFileDamaged: 'O ficheiro está danificado',
  },
  ru: {
    errVrxNotLoggedIn: 'Вход в Ostrivan не выполнен: нажмите «Войти в Ostrivan» ниже, войдите и повторите попытку',
    errNoApiKey: 'Для {provider} не задан ключ API',
    errNoModel: 'Не указано имя модели',
    errAiBusy: 'Сервис ИИ сейчас перегружен — повторите попытку чуть позже',
    errFileLocked: 'Файл защищён паролем',
    errFileTooLarge: 'Файл слишком велик для чтения',
    errFileTimeout: 'Чтение файла занимает слишком много времени',
    errFileDamaged: 'Файл повреждён',
  },
  de: {
    errVrxNotLoggedIn:
      'Nicht bei Ostrivan angemeldet: Klicken Sie unten auf „Bei Ostrivan anmelden“, melden Sie sich an und versuchen Sie es erneut',
    errNoApiKey: 'Kein API-Schlüssel für {provider} eingerichtet',
    errNoModel: 'Kein Modellname eingerichtet',
    errAiBusy: 'Der KI-Dienst ist gerade ausgelastet – bitte versuchen Sie es gleich noch einmal',
    errFileLocked: 'Die Datei hat ein Kennwort',
    errFileTooLarge: 'Die Datei ist zu groß, um gelesen zu werden',
    errFileTimeout: 'Das Lesen der Datei dauert zu lange',
    errFileDamaged: 'Die Datei ist beschädigt',
  },
  fr: {
    errVrxNotLoggedIn: 'Non connecté à Ostrivan : cliquez sur « Se connecter à Ostrivan » ci-dessous, connectez-vous, puis réessayez',
    errNoApiKey: 'Aucune clé API configurée pour {provider}',
    errNoModel: 'Aucun nom de modèle configuré',
    errAiBusy: 'Le service d’IA est surchargé pour le moment — réessayez dans un instant',
    errFileLocked: 'Le fichier est protégé par un mot de passe',
    errFileTooLarge: 'Le fichier est trop volumineux pour être lu',
    errFileTimeout: 'La lecture du fichier prend trop de temps',
    errFileDamaged: 'Le fichier est endommagé',
  },
  es: {
    errVrxNotLoggedIn:
      'No ha iniciado sesión en Ostrivan: haga clic en «Iniciar sesión en Ostrivan» abajo, inicie sesión y vuelva a intentarlo',
    errNoApiKey: 'No hay ninguna clave de API configurada para {provider}',
    errNoModel: 'No hay ningún nombre de modelo configurado',
    errAiBusy: 'El servicio de IA está saturado en este momento; vuelva a intentarlo en un instante',
    errFileLocked: 'El archivo tiene contraseña',
    errFileTooLarge: 'El archivo es demasiado grande para leerlo',
    errFileTimeout: 'La lectura del archivo tarda demasiado',
    errFileDamaged: 'El archivo está dañado',
  },
  it: {
    errVrxNotLoggedIn: 'Accesso a Ostrivan non effettuato: fai clic su “Accedi a Ostrivan” qui sotto, accedi e riprova',
    errNoApiKey: 'Nessuna chiave API configurata per {provider}',
    errNoModel: 'Nessun nome di modello configurato',
    errAiBusy: 'Il servizio di IA è sovraccarico in questo momento: riprova tra poco',
    errFileLocked: 'Il file ha una password',
    errFileTooLarge: 'Il file è troppo grande per essere letto',
    errFileTimeout: 'La lettura del file richiede troppo tempo',
    errFileDamaged: 'Il file è danneggiato',
  },
  nl: {
    errVrxNotLoggedIn: 'Niet aangemeld bij Ostrivan: klik hieronder op ‘Aanmelden bij Ostrivan’, meld u aan en probeer het opnieuw',
    errNoApiKey: 'Geen API-sleutel ingesteld voor {provider}',
    errNoModel: 'Geen modelnaam ingesteld',
    errAiBusy: 'De AI-dienst is op dit moment overbelast – probeer het zo meteen opnieuw',
    errFileLocked: 'Het bestand heeft een wachtwoord',
    errFileTooLarge: 'Het bestand is te groot om te lezen',
    errFileTimeout: 'Het lezen van het bestand duurt te lang',
    errFileDamaged: 'Het bestand is beschadigd',
  },
  pl: {
    errVrxNotLoggedIn: 'Nie zalogowano do Ostrivan: kliknij poniżej „Zaloguj się do Ostrivan”, zaloguj się i spróbuj ponownie',
    errNoApiKey: 'Nie skonfigurowano klucza API dla {provider}',
    errNoModel: 'Nie skonfigurowano nazwy modelu',
    errAiBusy: 'Usługa AI jest w tej chwili przeciążona — spróbuj ponownie za moment',
    errFileLocked: 'Plik jest zabezpieczony hasłem',
    errFileTooLarge: 'Plik jest zbyt duży, by go odczytać',
    errFileTimeout: 'Odczyt pliku trwa zbyt długo',
    errFileDamaged: 'Plik jest uszkodzony',
  },
  zh: {
    errVrxNotLoggedIn: '尚未登录 Ostrivan：请点击下方的“登录 Ostrivan”，登录后重试',
    errNoApiKey: '尚未为 {provider} 配置 API 密钥',
    errNoModel: '尚未配置模型名称',
    errAiBusy: 'AI 服务当前繁忙，请稍后重试',
    errFileLocked: '该文件有密码',
    errFileTooLarge: '文件太大，无法读取',
    errFileTimeout: '读取文件耗时过长',
    errFileDamaged: '文件已损坏',
  },
  'zh-TW': {
    errVrxNotLoggedIn: '尚未登入 Ostrivan：請點選下方的「登入 Ostrivan」，登入後再試一次',
    errNoApiKey: '尚未為 {provider} 設定 API 金鑰',
    errNoModel: '尚未設定模型名稱',
    errAiBusy: 'AI 服務目前忙碌，請稍後再試',
    errFileLocked: '此檔案有密碼',
    errFileTooLarge: '檔案太大，無法讀取',
    errFileTimeout: '讀取檔案耗時過長',
    errFileDamaged: '檔案已損毀',
  },
  ja: {
    errVrxNotLoggedIn: 'Ostrivan にサインインしていません。下の「Ostrivan にサインイン」をクリックしてサインインし、もう一度お試しください',
    errNoApiKey: '{provider} の API キーが設定されていません',
    errNoModel: 'モデル名が設定されていません',
    errAiBusy: 'AI サービスが混み合っています。しばらくしてからもう一度お試しください',
    errFileLocked: 'このファイルにはパスワードが設定されています',
    errFileTooLarge: 'ファイルが大きすぎて読み込めません',
    errFileTimeout: 'ファイルの読み込みに時間がかかりすぎています',
    errFileDamaged: 'ファイルが破損しています',
  },
  ko: {
    errVrxNotLoggedIn: 'Ostrivan에 로그인되어 있지 않습니다. 아래의 ‘Ostrivan 로그인’을 클릭해 로그인한 후 다시 시도하세요',
    errNoApiKey: '{provider}의 API 키가 설정되지 않았습니다',
    errNoModel: '모델 이름이 설정되지 않았습니다',
    errAiBusy: 'AI 서비스가 현재 혼잡합니다. 잠시 후 다시 시도하세요',
    errFileLocked: '파일에 암호가 걸려 있습니다',
    errFileTooLarge: '파일이 너무 커서 읽을 수 없습니다',
    errFileTimeout: '파일을 읽는 데 시간이 너무 오래 걸립니다',
    errFileDamaged: '파일이 손상되었습니다',
  },
  th: {
    errVrxNotLoggedIn: 'ยังไม่ได้ลงชื่อเข้าใช้ Ostrivan: คลิก “ลงชื่อเข้าใช้ Ostrivan” ด้านล่าง ลงชื่อเข้าใช้ แล้วลองอีกครั้ง',
    errNoApiKey: 'ยังไม่ได้ตั้งค่าคีย์ API สำหรับ {provider}',
    errNoModel: 'ยังไม่ได้ตั้งค่าชื่อโมเดล',
    errAiBusy: 'บริการ AI ไม่ว่างในขณะนี้ โปรดลองอีกครั้งในอีกสักครู่',
    errFileLocked: 'ไฟล์นี้มีรหัสผ่าน',
    errFileTooLarge: 'ไฟล์ใหญ่เกินกว่าจะอ่านได้',
    errFileTimeout: 'การอ่านไฟล์ใช้เวลานานเกินไป',
    errFileDamaged: 'ไฟล์เสียหาย',
  },
  id: {
    errVrxNotLoggedIn: 'Belum masuk ke Ostrivan: klik “Masuk ke Ostrivan” di bawah, masuk, lalu coba lagi',
    errNoApiKey: 'Belum ada kunci API yang diatur untuk {provider}',
    errNoModel: 'Belum ada nama model yang diatur',
    errAiBusy: 'Layanan AI sedang sibuk — coba lagi sebentar lagi',
    errFileLocked: 'File ini memiliki kata sandi',
    errFileTooLarge: 'File terlalu besar untuk dibaca',
    errFileTimeout: 'Membaca file memakan waktu terlalu lama',
    errFileDamaged: 'File rusak',
  },
  ms: {
    errVrxNotLoggedIn: 'Belum log masuk ke Ostrivan: klik “Log masuk ke Ostrivan” di bawah, log masuk, kemudian cuba lagi',
    errNoApiKey: 'Tiada kunci API ditetapkan untuk {provider}',
    errNoModel: 'Tiada nama model ditetapkan',
    errAiBusy: 'Perkhidmatan AI sedang sibuk — cuba lagi sebentar lagi',
    errFileLocked: 'Fail ini mempunyai kata laluan',
    errFileTooLarge: 'Fail terlalu besar untuk dibaca',
    errFileTimeout: 'Membaca fail mengambil masa terlalu lama',
    errFileDamaged: 'Fail rosak',
  },
  ar: {
    errVrxNotLoggedIn: 'لم يتم تسجيل الدخول إلى Ostrivan: انقر على «تسجيل الدخول إلى Ostrivan» أدناه، وسجّل الدخول ثم أعد المحاولة',
    errNoApiKey: 'لم يُضبط مفتاح API للمزوّد {provider}',
    errNoModel: 'لم يُضبط اسم النموذج',
    errAiBusy: 'خدمة الذكاء الاصطناعي مشغولة الآن، يُرجى المحاولة بعد قليل',
    errFileLocked: 'الملف محمي بكلمة مرور',
    errFileTooLarge: 'الملف أكبر من أن يُقرأ',
    errFileTimeout: 'تستغرق قراءة الملف وقتًا أطول من اللازم',
    errFileDamaged: 'الملف تالف',
  },
  he: {
    errVrxNotLoggedIn: 'לא מחובר ל-Ostrivan: לחצו על „כניסה ל-Ostrivan” למטה, היכנסו ונסו שוב',
    errNoApiKey: 'לא הוגדר מפתח API עבור {provider}',
    errNoModel: 'לא הוגדר שם מודל',
    errAiBusy: 'שירות הבינה המלאכותית עמוס כעת — נסו שוב בעוד רגע',
    errFileLocked: 'הקובץ מוגן בסיסמה',
    errFileTooLarge: 'הקובץ גדול מכדי לקרוא אותו',
    errFileTimeout: 'קריאת הקובץ נמשכת זמן רב מדי',
    errFileDamaged: 'הקובץ פגום',
  },
  hi: {
    errVrxNotLoggedIn: 'Ostrivan में साइन इन नहीं है: नीचे “Ostrivan में साइन इन करें” पर क्लिक करें, साइन इन करें, फिर दोबारा कोशिश करें',
    errNoApiKey: '{provider} के लिए कोई API कुंजी सेट नहीं है',
    errNoModel: 'कोई मॉडल नाम सेट नहीं है',
    errAiBusy: 'AI सेवा अभी व्यस्त है — कृपया थोड़ी देर में फिर कोशिश करें',
    errFileLocked: 'फ़ाइल पर पासवर्ड है',
    errFileTooLarge: 'फ़ाइल पढ़ने के लिए बहुत बड़ी है',
    errFileTimeout: 'फ़ाइल पढ़ने में बहुत समय लग रहा है',
    errFileDamaged: 'फ़ाइल क्षतिग्रस्त है',
  },
}

const translate = createI18n(TABLES)

export function tAi(key: Key, params?: TextParams): string {
  return translate(getUiLang(), key, params)
}
