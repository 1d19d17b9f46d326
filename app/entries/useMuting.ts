import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import { sameId } from '@/core/text.ts'
import { lang } from '@/i18n/lang.ts'
import { changeAtOnce } from '@/ui/changeAtOnce.ts'
import type { MoreItem } from '@/ui/MoreMenu.vue'
import type { Answer, Id } from '@api/common.ts'
import { mdiBellOffOutline, mdiBellOutline } from '@mdi/js'
import { computed, ref, watchEffect } from 'vue'
import { participants, peopleWith, type Roles } from './participants.ts'

/** What is to know of an entry that somebody may mute. */
export interface MutableEntry {
  /** The first word of its paths. */
  path: string
  /** What names it in requests. */
  name: { id: Id } | { taskID: Id; dayID: Id }
  roles: Roles
  mayIgnore: boolean
  /** What is said here reaches those whom it is for only when they observe it. */
  isOnlyRead?: boolean
}

const sendObserve = ({ path, name }: MutableEntry) =>
  'id' in name && path !== 'article'
    ? ajax(`${path}/observe/${name.id}`).changeByGet<Answer>()
    : ajax(`${path}/observe`).change<Answer>(name)

/**
 * Whether somebody hears of what happens with an entry: what its menu offers for that, and who has muted it. `changed`
 * reads the entry again.
 */
export function useMuting(entry: () => MutableEntry | undefined, changed: () => unknown) {
  const me = user.get()?.ID ?? 0
  const part = computed(() => participants(entry()?.roles ?? []).find(({ ID }) => sameId(ID, me)))

  /** As long as a change is under way, what shows isn't what the entry says. */
  const ignores = ref(false)
  const takesPart = ref(false)
  watchEffect(() => {
    ignores.value = Boolean(part.value?.words.includes('ignorer'))
    const words = part.value?.words ?? []
    takesPart.value = entry()?.isOnlyRead
      ? words.some(word => !['recipient', 'liker'].includes(word))
      : words.length > 0
  })
  const changeIgnoring = changeAtOnce(
    ignores,
    isOn => {
      const { path, name } = entry()!
      return ajax(`${path}/${isOn ? 'ignore' : 'unignore'}`).change<Answer>(name)
    },
    changed,
  )
  const observe = changeAtOnce(takesPart, () => sendObserve(entry()!), changed)

  const items = computed((): MoreItem[] => {
    const one = entry()
    const hearsAgain = { text: lang.t('Observe', 'tasks'), icon: mdiBellOutline }
    if (!one) return []
    if (!takesPart.value) return [{ ...hearsAgain, run: () => observe(true) }]
    if (!one.mayIgnore) return []
    return ignores.value
      ? [{ ...hearsAgain, run: () => changeIgnoring(false) }]
      : [
          {
            text: lang.t('Disable notifications', 'tasks'),
            icon: mdiBellOffOutline,
            run: () => changeIgnoring(true),
          },
        ]
  })

  const ignorers = computed(() => {
    const others = peopleWith(entry()?.roles ?? [], 'ignorer').filter(ID => !sameId(ID, me))
    return ignores.value ? [...others, me] : others
  })
  return { items, ignorers }
}
