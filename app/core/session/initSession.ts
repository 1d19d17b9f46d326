import type { Answer } from '@api/common.ts'
import type { GroupList, GroupMembers, MembershipList, QuorlList, UserList } from '@api/org/directory.ts'
import type { SessionUser } from '@api/account/session.ts'
import { events } from '../events.ts'
import { quorlGlobals } from '../org/quorlGlobals.ts'
import { buildDirectory, quorls } from '../org/quorls.ts'
import { ajax } from '../requests/ajax.ts'
import { applyCachedThenFresh, freshOnly, type CachedResponse } from '../requests/cachedResponse.ts'
import { sessionLists } from '../store/localStorageCache.ts'
import { language } from './language.ts'
import { user } from './user.ts'

type Path = (typeof sessionLists)[number]
type Lists = QuorlList & UserList & GroupList & MembershipList & GroupMembers

const settingsTimeoutMs = 2000
const msPerMinute = 60_000
/** Translation key of the section "user". */
export const loadingFailed = 'Loading data failed'

/**
 * Builds the session's directory (quorls, users and groups) from five lists. Resolves after the first build; don't wait
 * for a second one. Each build emits `loginComplete`.
 *
 * | When                                                   | First build from | Second build from |
 * | ------------------------------------------------------ | ---------------- | ----------------- |
 * | The app starts, and all lists are cached               | the cache        | the server        |
 * | The app starts, and only some lists are cached         | both             | the server        |
 * | Nothing is cached, for example at the first login      | the server       |                   |
 * | The user is signed in, and the server reports a change | the server       |                   |
 *
 * A second build only replaces the directory if a list has changed. In the last case the cache isn't used, since the
 * screens already show newer data.
 *
 * If a list can't be loaded, a cached one is used, and all lists are requested again a minute later. If it isn't cached
 * either, this rejects. A user who was already signed in then keeps the old directory, and the lists are requested
 * again, too.
 */
export function initSession(record: SessionUser): Promise<void> {
  let resolveBuilt!: () => void
  let rejectBuilt!: (reason: string) => void
  const built = new Promise<void>((resolve, reject) => {
    resolveBuilt = resolve
    rejectBuilt = reject
  })
  const responses: Partial<Record<Path, Answer>> = {}
  const firstLists = new Set<string>()
  const freshLists = new Set<string>()
  // Wait a moment for the settings of the user's quorl, so that the first page already has its wording, colour and
  // language. Later settings are applied, too.
  const settings = Promise.race([quorlGlobals.ready(), new Promise(late => setTimeout(late, settingsTimeoutMs))])
  const isHotelListCached = Boolean(ajax('quorl.json').getStored())
  const isSignedIn = user.isLoggedIn()
  /** Whether a list has changed since the first build, so that the next one has to replace the directory. */
  let hasChanged = false
  let hasFailed = false
  let retryTimer: ReturnType<typeof setTimeout> | undefined

  function build(isCache: boolean) {
    events.emit('loginProgress', { set: 99 })
    if (isCache || hasChanged) {
      const lists = Object.assign({}, ...Object.values(responses)) as Lists
      quorls.setNames(lists.names)
      quorls.set(buildDirectory(lists))
      quorls.setGroup2User(lists.group2user)
      quorls.setUser2Groups(lists.user2group)
    }
    // A user who was already signed in may have changed their profile since this build started.
    if (!user.isLoggedIn()) {
      user.set(record)
      user.startAt(record)
    }
    language.followSession(user.get()!)
    events.emit('loginProgress', { set: 100 })
    events.emit('loginComplete', { isCache })
    resolveBuilt()
  }

  function fail() {
    hasFailed = true
    events.emit('loginFailed', { reason: loadingFailed })
    rejectBuilt(loadingFailed)
  }

  /**
   * Handles a list that failed to load. The server reports each change only once, so a session that continues without
   * the list has to request it again.
   */
  function handleMissingList(path: Path) {
    const isKnown = firstLists.has(path)
    if (isKnown || isSignedIn) {
      retryTimer ??= setTimeout(() => events.emit('cacheUpdated', { names: ['baseData'] }), msPerMinute)
    }
    if (!isKnown) fail()
  }

  function handleList(path: Path, response: Answer, wasCached: boolean) {
    if (hasFailed) return
    const isLater = firstLists.has(path)
    // As long as first versions arrive, the first build is still to come, and will contain all lists received so far.
    if (response !== responses[path]) hasChanged = isLater
    responses[path] = response
    if (!isLater && !isSignedIn) events.emit('loginProgress', { add: 10 })
    // Ignore the locks in a cached list of hotels: this device may have been approved in the meantime.
    const isFromServer = isLater || isSignedIn || !isHotelListCached
    const { lockedQuorls: locked } = response as QuorlList
    if (locked && isFromServer) events.emit('quorlsLocked', { locked })
    const arrivedLists = isLater ? freshLists : firstLists
    arrivedLists.add(path)
    // A list that wasn't cached arrives only once.
    if (!wasCached) freshLists.add(path)
    if (arrivedLists.size === sessionLists.length) void settings.then(() => build(!isLater))
  }

  for (const path of sessionLists) {
    // `quiet` hides the progress bar: the login has its own, and later these lists load in the background.
    const response = ajax(path, { quiet: true, canWait: true }).getc<Answer>()
    const wanted: CachedResponse<Answer> = isSignedIn ? freshOnly(response) : response
    void applyCachedThenFresh(
      wanted,
      list => handleList(path, list, Boolean(wanted.fresh)),
      () => handleMissingList(path),
    )
  }
  return built
}
