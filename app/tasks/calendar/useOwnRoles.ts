import { events } from '@/core/events.ts'
import { ajax } from '@/core/requests/ajax.ts'
import { user } from '@/core/session/user.ts'
import { optimisticUpdate } from '@/ui/optimisticUpdate.ts'
import type { Answer, Id } from '@api/common.ts'
import type { TaskRole } from '@api/tasks/tasks.ts'
import { computed, type ShallowRef } from 'vue'

interface WithRoles {
  taskID: Id
  dayID?: Id
  roles: Record<string, TaskRole[]>
}

/** Returns the user's roles for an entry, and functions to mute or observe it. */
export function useOwnRoles<Entry extends WithRoles>(
  entry: Readonly<ShallowRef<Entry | undefined>>,
  show: (entry: Entry) => void,
  /** First segment of the request paths for muting. */
  area: 'tasks2' | 'calendar2',
) {
  const me = user.get()?.ID ?? ''
  const has = (role: TaskRole) => Boolean(entry.value?.roles[me]?.includes(role))

  function roleChange(role: TaskRole, path: (isOn: boolean) => string) {
    const hasRole = computed({
      get: () => has(role),
      set(isOn) {
        const current = entry.value!
        const otherRoles = (current.roles[me] ?? []).filter(other => other !== role)
        show({ ...current, roles: { ...current.roles, [me]: isOn ? [...otherRoles, role] : otherRoles } })
      },
    })
    const send = (isOn: boolean) => {
      const { taskID, dayID } = entry.value!
      return ajax(path(isOn)).change<Answer>({ taskID, dayID })
    }
    return optimisticUpdate(hasRole, send, () => events.emit('itemUpdated', { item: entry.value! }))
  }
  const ignore = roleChange('IGNORER', isOn => `${area}/${isOn ? 'ignore' : 'unignore'}`)
  const changeObserving = roleChange('SUBSCRIBER', () => 'tasks2/observe')

  return { has, ignore, observe: () => changeObserving(true) }
}
