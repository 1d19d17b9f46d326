import { catalogLoader } from '@/i18n/catalogLoader.ts'
import type { Id } from '@api/common.ts'
import type { SessionUser } from '@api/session.ts'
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

export const defaultLanguage = 'en_US.utf8.stavora'
const deviceLanguages: Record<string, string> = {
  de: 'de_DE.utf8.stavora',
  it: 'it_IT.utf8.stavora',
  en: defaultLanguage,
}

let candidates: LanguageCandidate[] = []
let inForce = ''
let timer: ReturnType<typeof setTimeout> | undefined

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
    clearTimeout(timer)
    timer = setTimeout(() => void language.updateCurrentLanguage(), 10)
  },
  resetLanguage() {
    candidates = []
    add(deviceLanguages[navigator.language.slice(0, 2)], 'nav', 5)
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
    const known = candidates.filter(one => catalogLoader.knows(one.l))
    const best = known.reduce<LanguageCandidate | undefined>((a, b) => (a && a.p >= b.p ? a : b), undefined)
    if (!best || best.l === inForce) return
    const former = inForce
    inForce = best.l
    if (await catalogLoader.set(best.l)) {
      document.documentElement.lang = best.l.slice(0, 2)
      events.emit('language_changed', { id: best.l })
    } else if (inForce === best.l) inForce = former
  },
  /** Of the catalog in use, such as "de". */
  getLocale: () => inForce.slice(0, 2),
}
