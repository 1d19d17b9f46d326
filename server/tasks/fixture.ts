import type { Checklist } from '../../api/tasks/checklists.ts'
import type { TaskEditRequest } from '../../api/tasks/taskEditing.ts'
import type { TaskEvent } from '../../api/tasks/tasks.ts'
import { openHotel } from '../testing/fixture.ts'

export const [ann, ben, cem, dora] = [1, 2, 3, 4] as const

export type Changes = { [Part in keyof TaskEditRequest]?: Partial<TaskEditRequest[Part]> }

/** Creates a test hotel with tasks, repairs and guest requests. */
export async function openTaskHotel() {
  const hotel = await openHotel()
  hotel.app.db.run(`UPDATE quorls SET products = '["tasks2", "repairTool", "guestRequest"]'`)
  const sessions = new Map<number, ReturnType<typeof hotel.enter>>()
  const as = (userID: number) => {
    if (!sessions.has(userID)) sessions.set(userID, hotel.enter(userID))
    return sessions.get(userID)!
  }
  const call = async (userID: number, path: string, body: object) =>
    (await hotel.post(`/${path}`, body, as(userID))).json()

  async function edit(userID: number, title: string, changes: Changes = {}) {
    return call(userID, 'tasks2/edit', {
      editOptions: { taskID: 0, type: 'TASK', ...changes.editOptions },
      stateOptions: { finishType: 'one', ...changes.stateOptions },
      timeOptions: { ...changes.timeOptions },
      basicData: { head: title, text: '', quorlID: 1, isPublic: 1, ...changes.basicData },
      recipients: { user: [ben], group: [], ...changes.recipients },
      observers: { ...changes.observers },
      ignoreEscalationData: changes.ignoreEscalationData,
      notificationOptions: changes.notificationOptions,
      dataTypeID: changes.dataTypeID,
      customFieldsValues: changes.customFieldsValues,
    })
  }

  /** Saves a checklist and attaches it to an upload session, as the form does. */
  async function attach(userID: number, checklist: Partial<Checklist>, more: object = {}) {
    const path = ['tm2/checklists/save', checklist.ID].filter(Boolean).join('/')
    const saved: Checklist = (await call(userID, path, { quorlID: 1, ...more, ...checklist })).checklist
    const { ticket } = await call(userID, 'tasks/attachement/getTicket', {})
    await call(userID, 'tasks/attachement/addRef', { ticket, role: 'checklist', hidden: true, item: saved })
    return { ticket, checklist: saved }
  }

  return {
    ...hotel,
    as,
    call,
    edit,
    attach,
    /** Creates a task. By default, Ann assigns it to Ben. */
    async create(title: string, changes: Changes = {}): Promise<TaskEvent> {
      const { event, error } = await edit(ann, title, changes)
      if (!event) throw new Error(error)
      return event
    },
    act: (userID: number, { taskID, dayID }: Pick<TaskEvent, 'taskID' | 'dayID'>, action: string, more = {}) =>
      call(userID, 'tasks2/doAction', { taskID, dayID, action, ...more }),
    detail: async (userID: number, { taskID, dayID }: Pick<TaskEvent, 'taskID' | 'dayID'>): Promise<TaskEvent> =>
      (await call(userID, 'tasks2/detail', { taskID, dayID })).event,
    titles: async (userID: number, request: object, path = 'tasks2.json'): Promise<string[]> =>
      (await call(userID, path, request)).events.map((event: TaskEvent) => event.title),
  }
}
