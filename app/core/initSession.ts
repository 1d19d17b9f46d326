import type { Answer } from '@api/common.ts'
import type { GroupList, GroupMembers, MembershipList, QuorlList, UserList } from '@api/directory.ts'
import type { SessionUser } from '@api/session.ts'
import { ajax } from './ajax.ts'
import { DeferredWithUpdate, type UpdatePromise } from './DeferredWithUpdate.ts'
import { events } from './events.ts'
import { language } from './language.ts'
import { quorlGlobals } from './quorlGlobals.ts'
import { buildDirectory, quorls } from './quorls.ts'
import { user } from './user.ts'

const paths = ['quorl.json', 'user.json', 'group.json', 'quorl2user.json', 'group2user.json'] as const
type Path = (typeof paths)[number]
type Lists = QuorlList & UserList & GroupList & MembershipList & GroupMembers

const failed = 'Loading data failed'

/**
 * Builds the session's directory from five lists and the quorl's settings. The first build takes whatever arrives first,
 * usually what the device has stored; when all six have answered again, a second one takes the fresh data.
 * Nothing may wait for that second one: on a device without stored lists it never comes.
 */
export function initSession(record: SessionUser): UpdatePromise<{ isCache: boolean }> {
  const built = DeferredWithUpdate.defer<{ isCache: boolean }>()
  const answers: Partial<Record<Path, Answer>> = {}
  const first = new Set<string>()
  const later = new Set<string>()
  let changed = false
  let buildFromLater = false

  function build(isCache: boolean) {
    events.emit('loginProgress', { set: 99 })
    if (buildFromLater) return
    buildFromLater = !isCache
    if (isCache || changed) {
      const lists = Object.assign({}, ...Object.values(answers)) as Lists
      quorls.setNames(lists.names)
      quorls.set(buildDirectory(lists))
      quorls.setGroup2User(lists.group2user)
      quorls.setUser2Groups(lists.user2group)
    }
    // Who is signed in already may have changed her profile since this build was begun.
    if (!user.isLoggedIn()) user.set(record)
    language.resetLanguage()
    language.initLanguage(user.get()!)
    events.emit('loginProgress', { set: 100 })
    events.emit('loginComplete', { isCache })
    built.resolve({ isCache })
  }

  function mark(slots: Set<string>, name: string) {
    slots.add(name)
    if (slots.size === paths.length + 1) build(slots === first)
  }

  function take(path: Path, answer: Answer, isLater: boolean) {
    if (!answer?.success) return built.reject(failed)
    if (answer !== answers[path]) changed = isLater
    answers[path] = answer
    if (!isLater) events.emit('loginProgress', { add: 10 })
    const locked = (answer as QuorlList).lockedQuorls
    if (locked && Object.keys(locked).length) events.emit('quorlsLocked', { locked })
    mark(isLater ? later : first, path)
  }

  const globals = quorlGlobals()
  globals.update(() => mark(later, 'globals'), false)
  if (globals.isResolved) void globals.then(holder => holder.refresh()).catch(() => undefined)
  void globals.then(() => mark(first, 'globals'))

  for (const path of paths) {
    ajax(path)
      .getc<Answer>()
      .update(answer => take(path, answer, true), false)
      .mistake(() => undefined, false)
      .then(
        answer => take(path, answer, false),
        () => built.reject(failed),
      )
  }
  return built.promise
}
