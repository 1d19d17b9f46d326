import { liveCatalog } from '@/i18n/catalog.ts'
import { catalogLoader } from '@/i18n/catalogLoader.ts'
import { catalogFor, defaultLanguage, tagOf } from '@api/texts/catalogIDs.ts'
import type { Id } from '@api/common.ts'
import type { SessionUser } from '@api/account/session.ts'
import { events } from '../events.ts'
import { currentGlobals } from '../house/quorlGlobals.ts'
import { quorls } from '../house/quorls.ts'

export interface LanguageCandidate {
  /** Catalog id. */
  l: string
  /** Who wants it. */
  s: 'def' | 'nav' | 'quorl' | 'user'
  /** The highest wins; among equals the one named first. */
  p: number
}

let candidates: LanguageCandidate[] = []
/** The catalog in force, or the one on its way. */
let asked = ''
let timer: ReturnType<typeof setTimeout> | undefined
function chooseIn(milliseconds: number) {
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

/** Picks the interface language from what the device, the quorl and the person want. */
export const language = {
  addLanguage(id: string | undefined, source: LanguageCandidate['s'], priority: number) {
    add(id, source, priority)
    // A session names several in a row; one change of catalog is enough.
    chooseIn(10)
  },
  resetLanguage() {
    candidates = []
    add(catalogFor(navigator.languages, catalogLoader.ids), 'nav', 5)
    add(defaultLanguage, 'def', 1)
  },
  initLanguage(user: Pick<SessionUser, 'homequorlID' | 'language'>) {
    language.addLanguage(quorlLanguage(user.homequorlID), 'quorl', 10)
    language.addLanguage(user.language, 'user', 20)
  },
  /** Chooses anew for whoever is signed in, from what is known of her and of her quorl by now. */
  followSession(user: Pick<SessionUser, 'homequorlID' | 'language'>) {
    language.resetLanguage()
    language.initLanguage(user)
  },
  async updateCurrentLanguage() {
    const known = candidates.filter(one => catalogLoader.ids.includes(one.l))
    const best = known.reduce<LanguageCandidate | undefined>((a, b) => (a && a.p >= b.p ? a : b), undefined)
    if (!best || best.l === asked) return
    const id = (asked = best.l)
    if (await catalogLoader.set(id)) {
      document.documentElement.lang = tagOf(id)
      events.emit('language_changed', { id })
    } else if (asked === id) {
      asked = liveCatalog.value.id
      // It may have got lost on its way, and without it there are no texts.
      chooseIn(5000)
    }
  },
}
