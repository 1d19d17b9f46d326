import { liveCatalog } from '@/i18n/catalog.ts'
import { catalogLoader } from '@/i18n/catalogLoader.ts'
import { findCatalog, defaultLanguage, languageTag } from '@api/texts/catalogIDs.ts'
import type { Id } from '@api/common.ts'
import type { SessionUser } from '@api/account/session.ts'
import { events } from '../events.ts'
import { currentGlobals } from '../org/quorlGlobals.ts'
import { quorls } from '../org/quorls.ts'

export interface LanguageCandidate {
  /** Catalog ID. */
  l: string
  /** Where the language comes from: default, browser, hotel or user. */
  s: 'def' | 'nav' | 'quorl' | 'user'
  /** Priority. The highest one wins; among equals, the first. */
  p: number
}

let candidates: LanguageCandidate[] = []
/** ID of the translation catalog that is active or being loaded. */
let requestedID = ''
let timer: ReturnType<typeof setTimeout> | undefined
function scheduleUpdate(milliseconds: number) {
  clearTimeout(timer)
  timer = setTimeout(() => void language.updateCurrentLanguage(), milliseconds)
}

function add(id: string | undefined, source: LanguageCandidate['s'], priority: number) {
  if (id) candidates.push({ l: id.replace('/', '.'), s: source, p: priority })
}

function quorlLanguage(homeQuorlID: Id): string | undefined {
  const home = quorls.get()?.[homeQuorlID] ?? quorls.getFirst()
  return currentGlobals.value?.language || home.language
}

/** Chooses the interface language from the preferences of the device, the hotel and the user. */
export const language = {
  addLanguage(id: string | undefined, source: LanguageCandidate['s'], priority: number) {
    add(id, source, priority)
    // A session adds several languages in a row: change the catalog only once.
    scheduleUpdate(10)
  },
  resetLanguage() {
    candidates = []
    add(findCatalog(navigator.languages, catalogLoader.ids), 'nav', 5)
    add(defaultLanguage, 'def', 1)
  },
  initLanguage(user: Pick<SessionUser, 'homequorlID' | 'language'>) {
    language.addLanguage(quorlLanguage(user.homequorlID), 'quorl', 10)
    language.addLanguage(user.language, 'user', 20)
  },
  /** Chooses the language again for the signed-in user, from the current data of the user and their hotel. */
  followSession(user: Pick<SessionUser, 'homequorlID' | 'language'>) {
    language.resetLanguage()
    language.initLanguage(user)
  },
  async updateCurrentLanguage() {
    const availableLanguages = candidates.filter(({ l }) => catalogLoader.ids.includes(l))
    const [best] = availableLanguages.sort((a, b) => b.p - a.p)
    if (!best || best.l === requestedID) return
    const id = best.l
    requestedID = id
    if (await catalogLoader.set(id)) {
      document.documentElement.lang = languageTag(id)
      events.emit('language_changed', { id })
    } else if (requestedID === id) {
      requestedID = liveCatalog.value.id
      // Retry, since without a catalog there are no texts.
      scheduleUpdate(5000)
    }
  },
}
