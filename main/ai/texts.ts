// What the back end itself says when a request cannot be made.

import { createI18n, getUiLang, type StringTables, type TextParams } from '../../common'

type Key = 'errVrxNotLoggedIn' | 'errNoApiKey' | 'errNoModel' | 'errAiBusy'

const TABLES: StringTables<Key> = {
  en: {
    errVrxNotLoggedIn: 'Not signed in to Ostrivan: click “Sign in to Ostrivan” below, sign in, then retry',
    errNoApiKey: 'No API key configured for {provider}',
    errNoModel: 'No model name configured',
    errAiBusy: 'The AI service is busy right now — please try again in a moment',
  },
  pt: {
    errVrxNotLoggedIn: 'Não conectado ao Ostrivan: clique em “Entrar no Ostrivan” abaixo, entre e tente novamente',
    errNoApiKey: 'Nenhuma chave de API configurada para {provider}',
    errNoModel: 'Nenhum nome de modelo configurado',
    errAiBusy: 'O serviço de IA está sobrecarregado no momento — tente novamente em instantes',
  },
  ru: {
    errVrxNotLoggedIn: 'Вход в Ostrivan не выполнен: нажмите «Войти в Ostrivan» ниже, войдите и повторите попытку',
    errNoApiKey: 'Для {provider} не задан ключ API',
    errNoModel: 'Не указано имя модели',
    errAiBusy: 'Сервис ИИ сейчас перегружен — повторите попытку чуть позже',
  },
  de: {
    errVrxNotLoggedIn:
      'Nicht bei Ostrivan angemeldet: Klicken Sie unten auf „Bei Ostrivan anmelden“, melden Sie sich an und versuchen Sie es erneut',
    errNoApiKey: 'Kein API-Schlüssel für {provider} eingerichtet',
    errNoModel: 'Kein Modellname eingerichtet',
    errAiBusy: 'Der KI-Dienst ist gerade ausgelastet – bitte versuchen Sie es gleich noch einmal',
  },
  fr: {
    errVrxNotLoggedIn: 'Non connecté à Ostrivan : cliquez sur « Se connecter à Ostrivan » ci-dessous, connectez-vous, puis réessayez',
    errNoApiKey: 'Aucune clé API configurée pour {provider}',
    errNoModel: 'Aucun nom de modèle configuré',
    errAiBusy: 'Le service d’IA est surchargé pour le moment — réessayez dans un instant',
  },
  es: {
    errVrxNotLoggedIn:
      'No ha iniciado sesión en Ostrivan: haga clic en «Iniciar sesión en Ostrivan» abajo, inicie sesión y vuelva a intentarlo',
    errNoApiKey: 'No hay ninguna clave de API configurada para {provider}',
    errNoModel: 'No hay ningún nombre de modelo configurado',
    errAiBusy: 'El servicio de IA está saturado en este momento; vuelva a intentarlo en un instante',
  },
  it: {
    errVrxNotLoggedIn: 'Accesso a Ostrivan non effettuato: fai clic su “Accedi a Ostrivan” qui sotto, accedi e riprova',
    errNoApiKey: 'Nessuna chiave API configurata per {provider}',
    errNoModel: 'Nessun nome di modello configurato',
    errAiBusy: 'Il servizio di IA è sovraccarico in questo momento: riprova tra poco',
  },
  nl: {
    errVrxNotLoggedIn: 'Niet aangemeld bij Ostrivan: klik hieronder op ‘Aanmelden bij Ostrivan’, meld u aan en probeer het opnieuw',
    errNoApiKey: 'Geen API-sleutel ingesteld voor {provider}',
    errNoModel: 'Geen modelnaam ingesteld',
    errAiBusy: 'De AI-dienst is op dit moment overbelast – probeer het zo meteen opnieuw',
  },
  pl: {
    errVrxNotLoggedIn: 'Nie zalogowano do Ostrivan: kliknij poniżej „Zaloguj się do Ostrivan”, zaloguj się i spróbuj ponownie',
    errNoApiKey: 'Nie skonfigurowano klucza API dla {provider}',
    errNoModel: 'Nie skonfigurowano nazwy modelu',
    errAiBusy: 'Usługa AI jest w tej chwili przeciążona — spróbuj ponownie za moment',
  },
  zh: {
    errVrxNotLoggedIn: '尚未登录 Ostrivan：请点击下方的“登录 Ostrivan”，登录后重试',
    errNoApiKey: '尚未为 {provider} 配置 API 密钥',
    errNoModel: '尚未配置模型名称',
    errAiBusy: 'AI 服务当前繁忙，请稍后重试',
  },
  'zh-TW': {
    errVrxNotLoggedIn: '尚未登入 Ostrivan：請點選下方的「登入 Ostrivan」，登入後再試一次',
    errNoApiKey: '尚未為 {provider} 設定 API 金鑰',
    errNoModel: '尚未設定模型名稱',
    errAiBusy: 'AI 服務目前忙碌，請稍後再試',
  },
  ja: {
    errVrxNotLoggedIn: 'Ostrivan にサインインしていません。下の「Ostrivan にサインイン」をクリックしてサインインし、もう一度お試しください',
    errNoApiKey: '{provider} の API キーが設定されていません',
    errNoModel: 'モデル名が設定されていません',
    errAiBusy: 'AI サービスが混み合っています。しばらくしてからもう一度お試しください',
  },
  ko: {
    errVrxNotLoggedIn: 'Ostrivan에 로그인되어 있지 않습니다. 아래의 ‘Ostrivan 로그인’을 클릭해 로그인한 후 다시 시도하세요',
    errNoApiKey: '{provider}의 API 키가 설정되지 않았습니다',
    errNoModel: '모델 이름이 설정되지 않았습니다',
    errAiBusy: 'AI 서비스가 현재 혼잡합니다. 잠시 후 다시 시도하세요',
  },
  th: {
    errVrxNotLoggedIn: 'ยังไม่ได้ลงชื่อเข้าใช้ Ostrivan: คลิก “ลงชื่อเข้าใช้ Ostrivan” ด้านล่าง ลงชื่อเข้าใช้ แล้วลองอีกครั้ง',
    errNoApiKey: 'ยังไม่ได้ตั้งค่าคีย์ API สำหรับ {provider}',
    errNoModel: 'ยังไม่ได้ตั้งค่าชื่อโมเดล',
    errAiBusy: 'บริการ AI ไม่ว่างในขณะนี้ โปรดลองอีกครั้งในอีกสักครู่',
  },
  id: {
    errVrxNotLoggedIn: 'Belum masuk ke Ostrivan: klik “Masuk ke Ostrivan” di bawah, masuk, lalu coba lagi',
    errNoApiKey: 'Belum ada kunci API yang diatur untuk {provider}',
    errNoModel: 'Belum ada nama model yang diatur',
    errAiBusy: 'Layanan AI sedang sibuk — coba lagi sebentar lagi',
  },
  ms: {
    errVrxNotLoggedIn: 'Belum log masuk ke Ostrivan: klik “Log masuk ke Ostrivan” di bawah, log masuk, kemudian cuba lagi',
    errNoApiKey: 'Tiada kunci API ditetapkan untuk {provider}',
    errNoModel: 'Tiada nama model ditetapkan',
    errAiBusy: 'Perkhidmatan AI sedang sibuk — cuba lagi sebentar lagi',
  },
  ar: {
    errVrxNotLoggedIn: 'لم يتم تسجيل الدخول إلى Ostrivan: انقر على «تسجيل الدخول إلى Ostrivan» أدناه، وسجّل الدخول ثم أعد المحاولة',
    errNoApiKey: 'لم يُضبط مفتاح API للمزوّد {provider}',
    errNoModel: 'لم يُضبط اسم النموذج',
    errAiBusy: 'خدمة الذكاء الاصطناعي مشغولة الآن، يُرجى المحاولة بعد قليل',
  },
  he: {
    errVrxNotLoggedIn: 'לא מחובר ל-Ostrivan: לחצו על „כניסה ל-Ostrivan” למטה, היכנסו ונסו שוב',
    errNoApiKey: 'לא הוגדר מפתח API עבור {provider}',
    errNoModel: 'לא הוגדר שם מודל',
    errAiBusy: 'שירות הבינה המלאכותית עמוס כעת — נסו שוב בעוד רגע',
  },
  hi: {
    errVrxNotLoggedIn: 'Ostrivan में साइन इन नहीं है: नीचे “Ostrivan में साइन इन करें” पर क्लिक करें, साइन इन करें, फिर दोबारा कोशिश करें',
    errNoApiKey: '{provider} के लिए कोई API कुंजी सेट नहीं है',
    errNoModel: 'कोई मॉडल नाम सेट नहीं है',
    errAiBusy: 'AI सेवा अभी व्यस्त है — कृपया थोड़ी देर में फिर कोशिश करें',
  },
}

const translate = createI18n(TABLES)

export function tAi(key: Key, params?: TextParams): string {
  return translate(getUiLang(), key, params)
}
