import type { DateFormatSetting, QuorlGlobalsAnswer, QuorlGlobalsRecord } from '@api/house/directory.ts'
import { shallowRef, type ShallowRef } from 'vue'
import { ajax } from '../requests/ajax.ts'
import { loginStore } from '../store/loginStore.ts'

const shown = (quorl: QuorlGlobalsRecord): QuorlGlobalsRecord => ({
  ...quorl,
  image: quorl.image && `${quorl.image}?&v=${quorl.lastChange ?? ''}`,
})

const stored = loginStore.getItem<QuorlGlobalsRecord>('quorl')
const current = shallowRef(stored ? shown(stored) : undefined)

/** The settings of the quorl that the app runs for: its words, colour, language and date format. */
export const currentGlobals: Readonly<ShallowRef<QuorlGlobalsRecord | undefined>> = current

/** Without a mail server nothing gets out by e-mail. */
export const sendsMails = () => current.value?.sendsMails ?? true

const defaultDateFormat: DateFormatSetting = {
  key: 'default',
  name: 'DD.MM.YYYY HH:mm',
  example: '29.12.2016 18:09',
  formats: { date: 'DD.MM.YYYY', time: 'HH:mm', datetime: 'DD.MM.YYYY HH:mm', dateonly: 'DD.MM.' },
}
export const getDateFormat = () => current.value?.dateformat ?? defaultDateFormat

/** Who asked last: the login page gets the settings of another quorl than a person who signs in there. */
let latest: { session: string | null; done: Promise<void> } | undefined
/** Whose settings are in force. The device keeps those of the session that it keeps. */
let owner: string | null | undefined

/** Settles in any case; without an answer the former settings hold on. */
function read(): Promise<void> {
  const session = ajax.getSI()
  if (!latest && stored) owner = session
  // At the login page, or where her session has ended, it stays that of whoever was here last.
  const done = ajax('quorl/current.json', { quorlID: current.value?.ID })
    .get<QuorlGlobalsAnswer>()
    .then(
      ({ quorl }) => {
        // Settings for the login page may arrive when somebody is signed in.
        if (session !== ajax.getSI()) return
        loginStore.setItem('quorl', quorl, true)
        owner = session
        current.value = shown(quorl)
      },
      () => undefined,
    )
  latest = { session, done }
  return done
}

export const quorlGlobals = {
  /** Reads the settings anew. */
  refresh: read,
  /** Settles when the settings are those of whoever is signed in now, or can't be had. */
  async ready() {
    const session = ajax.getSI()
    if (owner !== session) await (latest?.session === session ? latest.done : read())
  },
}
