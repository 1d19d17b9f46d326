import type { DateFormatSetting, QuorlGlobalsAnswer, QuorlGlobalsRecord } from '@api/org/directory.ts'
import { shallowRef, type ShallowRef } from 'vue'
import { ajax } from '../requests/ajax.ts'
import { loginStore } from '../store/loginStore.ts'

const withImageVersion = (quorl: QuorlGlobalsRecord): QuorlGlobalsRecord => ({
  ...quorl,
  image: quorl.image && `${quorl.image}?&v=${quorl.lastChange ?? ''}`,
})

const stored = loginStore.getItem<QuorlGlobalsRecord>('quorl')
const current = shallowRef(stored ? withImageVersion(stored) : undefined)

/** The settings of the current hotel: its wording, colour, language and date format. */
export const currentGlobals: Readonly<ShallowRef<QuorlGlobalsRecord | undefined>> = current

/** Whether the server can send e-mails. */
export const sendsMails = () => current.value?.sendsMails ?? true

const defaultDateFormat: DateFormatSetting = {
  key: 'default',
  name: 'DD.MM.YYYY HH:mm',
  example: '29.12.2016 18:09',
  formats: { date: 'DD.MM.YYYY', time: 'HH:mm', datetime: 'DD.MM.YYYY HH:mm', dateonly: 'DD.MM.' },
}
export const getDateFormat = () => current.value?.dateformat ?? defaultDateFormat

/**
 * The last request for the hotel's settings, and the session that sent it. The login page may have loaded the settings
 * of another hotel than the one that the user then signs in to.
 */
let lastRequest: { session: string | null; done: Promise<void> } | undefined
/** The session for which the current hotel settings were loaded. Stored settings belong to the restored session. */
let settingsSession: string | null | undefined

/** Loads the hotel's settings. Never rejects: without a response, the previous settings stay. */
function loadSettings(): Promise<void> {
  const session = ajax.getSI()
  const isFirstRequest = !lastRequest
  if (isFirstRequest && stored) settingsSession = session
  const done = requestSettings(session)
  lastRequest = { session, done }
  return done
}

async function requestSettings(session: string | null) {
  // Without a session, request the settings of the hotel that was used last: the login page shows them.
  const request = ajax('quorl/current.json', { quorlID: current.value?.ID }).get<QuorlGlobalsAnswer>()
  const response = await request.catch(() => undefined)
  // If the user has signed in or out since the request, ignore the response.
  if (!response || session !== ajax.getSI()) return
  loginStore.setProtectedItem('quorl', response.quorl)
  settingsSession = session
  current.value = withImageVersion(response.quorl)
}

export const quorlGlobals = {
  refresh: loadSettings,
  /** Resolves when the settings of the current session are loaded, or when loading them has failed. */
  async ready() {
    const session = ajax.getSI()
    if (settingsSession === session) return
    if (lastRequest?.session === session) await lastRequest.done
    else await loadSettings()
  },
}
