import type { Answer } from '@api/common.ts'
import type { GroupList, GroupMembers, MembershipList, QuorlList, UserList } from '@api/house/directory.ts'
import type { SessionUser } from '@api/account/session.ts'
import { events } from '../events.ts'
import { quorlGlobals } from '../house/quorlGlobals.ts'
import { buildDirectory, quorls } from '../house/quorls.ts'
import { ajax } from '../requests/ajax.ts'
import { follow, latest } from '../requests/follow.ts'
import { sessionLists } from '../store/localStorageCache.ts'
import { language } from './language.ts'
import { user } from './user.ts'

type Path = (typeof sessionLists)[number]
type Lists = QuorlList & UserList & GroupList & MembershipList & GroupMembers

const patience = 2000
const minute = 60_000
/** A text of section "user". */
export const loadingFailed = 'Loading data failed'

/**
 * Builds the session's directory from five lists. The first build takes whatever arrives first, usually what the device
 * has stored; when all five have answered again, a second one takes the fresh data.
 * Nothing may wait for that second one: on a device without stored lists it never comes.
 * For whoever is signed in already there is only the fresh data: what she sees is newer than what the device has stored.
 */
export function initSession(record: SessionUser): Promise<void> {
  let finish!: () => void
  let giveUp!: (reason: string) => void
  const built = new Promise<void>((resolve, reject) => {
    finish = resolve
    giveUp = reject
  })
  const answers: Partial<Record<Path, Answer>> = {}
  const first = new Set<string>()
  const later = new Set<string>()
  // In the words, colour and language of her own quorl from the first picture on; the app follows later ones, too.
  const settings = Promise.race([quorlGlobals.ready(), new Promise(late => setTimeout(late, patience))])
  /** What the device has stored of them may be settled by now. */
  const hasStoredLocks = Boolean(ajax('quorl.json').getStored())
  const isSignedIn = user.isLoggedIn()
  let changed = false
  let hasFailed = false
  let askingAgain: ReturnType<typeof setTimeout> | undefined

  function build(isCache: boolean) {
    events.emit('loginProgress', { set: 99 })
    if (isCache || changed) {
      const lists = Object.assign({}, ...Object.values(answers)) as Lists
      quorls.setNames(lists.names)
      quorls.set(buildDirectory(lists))
      quorls.setGroup2User(lists.group2user)
      quorls.setUser2Groups(lists.user2group)
    }
    // Who is signed in already may have changed her profile since this build was begun.
    if (!user.isLoggedIn()) {
      user.set(record)
      user.startAt(record)
    }
    language.followSession(user.get()!)
    events.emit('loginProgress', { set: 100 })
    events.emit('loginComplete', { isCache })
    finish()
  }

  function fail() {
    hasFailed = true
    events.emit('loginFailed', { reason: loadingFailed })
    giveUp(loadingFailed)
  }

  /** A list got lost on its way. The server names only once what has changed: whoever goes on without it asks again. */
  function miss(path: Path) {
    const isKnown = first.has(path)
    if (isKnown || isSignedIn) {
      askingAgain ??= setTimeout(() => events.emit('cacheUpdated', { names: ['baseData'] }), minute)
    }
    if (!isKnown) fail()
  }

  function take(path: Path, answer: Answer) {
    if (hasFailed) return
    const isLater = first.has(path)
    if (answer !== answers[path]) changed = isLater
    answers[path] = answer
    if (!isLater && !isSignedIn) events.emit('loginProgress', { add: 10 })
    const { lockedQuorls: locked } = answer as QuorlList
    if (locked && (isLater || isSignedIn || !hasStoredLocks)) events.emit('quorlsLocked', { locked })
    const slots = isLater ? later : first
    slots.add(path)
    if (slots.size === sessionLists.length) void settings.then(() => build(!isLater))
  }

  for (const path of sessionLists) {
    // The login has a bar of its own, and later nobody waits for them.
    const asked = ajax(path, { quiet: true, canWait: true }).getc<Answer>()
    const wanted = isSignedIn ? latest(asked) : asked
    void follow(
      wanted,
      answer => take(path, answer),
      () => miss(path),
    )
  }
  return built
}
