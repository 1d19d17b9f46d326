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

  /** Shows the entry as if the user had this role, or didn't have it. */
  function showRole(role: TaskRole, isOn: boolean) {
    const current = entry.value!
    const otherRoles = (current.roles[me] ?? []).filter(ownRole => ownRole !== role)
    const ownRoles = isOn ? [...otherRoles, role] : otherRoles
    show({ ...current, roles: { ...current.roles, [me]: ownRoles } })
  }

  /** Returns a function that adds or removes a role of the user. The entry shows the change before it is confirmed. */
  function createRoleSwitch(role: TaskRole, requestPath: (isOn: boolean) => string) {
    const hasRole = computed({ get: () => has(role), set: isOn => showRole(role, isOn) })
    const send = (isOn: boolean) => {
      const { taskID, dayID } = entry.value!
      return ajax(requestPath(isOn)).change<Answer>({ taskID, dayID })
    }
    return optimisticUpdate(hasRole, send, () => events.emit('itemUpdated', { item: entry.value! }))
  }
  const ignore = createRoleSwitch('IGNORER', isOn => (isOn ? `${area}/ignore` : `${area}/unignore`))
  const switchObserving = createRoleSwitch('SUBSCRIBER', () => 'tasks2/observe')

  return { has, ignore, observe: () => switchObserving(true) }
}
