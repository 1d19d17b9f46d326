import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { optimisticUpdate } from '@/ui/optimisticUpdate.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Answer, Id } from '@api/common.ts'
import { mdiBellOffOutline, mdiBellOutline } from '@mdi/js'
import { computed, ref, watchEffect } from 'vue'
import { participants, peopleWith, type Roles } from './participants.ts'

/** An entry whose notifications can be muted. */
export interface MutableEntry {
  /** First segment of its request paths. */
  path: string
  /** The IDs of the entry, as requests name them. */
  name: { id: Id } | { taskID: Id; dayID: Id }
  roles: Roles
  canMute: boolean
  /** Whether recipients are notified of comments only if they observe the entry. */
  isOnlyRead?: boolean
}

const sendIgnore = ({ path, name }: MutableEntry, isMuted: boolean) =>
  ajax(`${path}/${isMuted ? 'ignore' : 'unignore'}`).change<Answer>(name)

function sendObserve({ path, name }: MutableEntry) {
  const isPost = 'id' in name && path !== 'article'
  if (isPost) return ajax(`${path}/observe/${name.id}`).changeByGet<Answer>()
  return ajax(`${path}/observe`).change<Answer>(name)
}

const observeItem = (run: () => unknown): MoreItem => ({ text: lang.t('Observe', 'tasks'), icon: mdiBellOutline, run })
const muteItem = (run: () => unknown): MoreItem => ({
  text: lang.t('Disable notifications', 'tasks'),
  icon: mdiBellOffOutline,
  run,
})

/** The menu items to mute and observe an entry, and the users who have muted it. `changed` reloads the entry. */
export function useMuting(entry: () => MutableEntry | undefined, changed: () => unknown) {
  const me = user.get()?.ID ?? 0
  const participant = computed(() => participants(entry()?.roles ?? []).find(({ ID }) => sameId(ID, me)))

  /**
   * Whether the user has muted the entry, or observes it. These values change as soon as the user taps, before the
   * server has responded.
   */
  const ignores = ref(false)
  const takesPart = ref(false)
  watchEffect(() => {
    const roleNames = participant.value?.roleNames ?? []
    ignores.value = roleNames.includes('ignorer')
    // Recipients and likers of an entry that is only read aren't notified of its comments.
    const notifiedRoles = entry()?.isOnlyRead
      ? roleNames.filter(name => name !== 'recipient' && name !== 'liker')
      : roleNames
    takesPart.value = notifiedRoles.length > 0
  })
  const changeIgnoring = optimisticUpdate(ignores, isMuted => sendIgnore(entry()!, isMuted), changed)
  const observe = optimisticUpdate(takesPart, () => sendObserve(entry()!), changed)

  const items = computed((): MoreItem[] => {
    const current = entry()
    if (!current) return []
    if (!takesPart.value) return [observeItem(() => observe(true))]
    if (!current.canMute) return []
    // "Observe" also ends muting.
    return [ignores.value ? observeItem(() => changeIgnoring(false)) : muteItem(() => changeIgnoring(true))]
  })

  const mutedBy = computed(() => {
    const mutedByOthers = peopleWith(entry()?.roles ?? [], 'ignorer').filter(ID => !sameId(ID, me))
    return ignores.value ? [...mutedByOthers, me] : mutedByOthers
  })
  return { items, mutedBy }
}
