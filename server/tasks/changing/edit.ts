import type { TaskEditAnswer, TaskEditRequest } from '../../../api/tasks.ts'
import type { FastifyInstance, FastifyRequest, preValidationAsyncHookHandler } from 'fastify'
import { requireQuorl, sessionOf } from '../../core/access.ts'
import type { Database } from '../../core/database.ts'
import { Refusal } from '../../core/refusal.ts'
import { id, idOrNothing, record, single, text, textOrNull } from '../../core/schemas.ts'
import { hashOf } from '../../core/secrets.ts'
import { minute, unixNow } from '../../core/time.ts'
import { rememberUse, templateOf } from '../../entries/templates/uses.ts'
import { doAction } from './acting.ts'
import { writeFieldValues } from '../customFields.ts'
import { listOfType, type TaskList } from '../kinds.ts'
import { dispatchersOf, peopleIn } from '../people.ts'
import { taskEvents } from '../reading/record.ts'
import { findDay, optionsOf, readDays, recipientsOf, type DayRow } from '../reading/rows.ts'
import { formRights, rightsOn, type FormRights } from '../rights.ts'
import { flags, minutes, people, refuse, reminders, repeating, time } from './formSchema.ts'
import { readWish, type Wish } from './saving.ts'
import { dayInTheWay } from './series.ts'
import { changeTask, createTask, type Reach } from './store.ts'
import { openTask } from '../tasks2.ts'
import { tell, tellOfSave } from './tell.ts'

const fieldValue = record({ name: text(200) }, { value: {} })

const body = record(
  {
    editOptions: record(
      { taskID: id },
      {
        dayID: idOrNothing,
        type: text(60),
        editMode: { enum: ['onlyMe', 'future', false, null, ''] },
        newCreaterID: idOrNothing,
      },
    ),
    basicData: record(
      { head: text(10_000), quorlID: id },
      {
        text: textOrNull(2_000_000),
        ticket: textOrNull(200),
        tags: textOrNull(5000),
        priority: textOrNull(20),
        categoryID: idOrNothing,
        category: textOrNull(1000),
        locationID: idOrNothing,
        location: textOrNull(1000),
        isPublic: single,
        templateID: idOrNothing,
        notifyType: textOrNull(50),
        notificationConfig: flags,
        detailMeta: { ...record({}, { escalationType: textOrNull(50), escalationTime: minutes }), nullable: true },
        additionalFields: { type: 'array', items: fieldValue, maxItems: 200, nullable: true },
      },
    ),
    stateOptions: record({}, { finishType: { enum: ['one', 'all', 'coop'] } }),
    timeOptions: record(
      {},
      {
        ...repeating,
        start: time,
        repeatEndDate: time,
      },
    ),
  },
  {
    notificationOptions: reminders,
    recipients: people,
    observers: people,
    dataTypeID: idOrNothing,
    customFieldsValues: { type: 'array', items: record({ customFieldID: id }), maxItems: 500, nullable: true },
  },
)

/** What somebody may not decide stays as it was. Without a former day it is as usual: her own work, and no secret. */
function keepToRights(wish: Wish, rights: FormRights, userID: number, former?: DayRow) {
  const isPublished = wish.isTemplate && !wish.isDraft && (!former || former.isDraft)
  if (isPublished && !rights.publishTemplate) throw new Refusal(403, 'You may not create templates')
  const { recipients } = former ? optionsOf(former) : { recipients: { user: [userID], group: [] } }
  if (!rights.chooseRecipients) wish.options.recipients = recipients
  if (!rights.hide) wish.isPublic = former?.isPublic ?? 1
}

function requirePeople(db: Database, quorlID: number, { lock }: TaskList, { options, isTemplate }: Wish) {
  if (isTemplate || peopleIn(db, quorlID, options.recipients, lock).length) return
  if (options.dispatcher && peopleIn(db, quorlID, options.dispatcher, lock).length) return
  throw refuse('NO_VALID_USER_LEFT')
}

/** The answer to the first attempt got lost, and the same form came once more. What is done by now is asked for anew. */
function sentBefore(db: Database, userID: number, form: string): DayRow | undefined {
  const twin = db.get<{ eventID: number }>(
    `SELECT eventID FROM taskDays JOIN taskVersions ON taskVersions.ID = versionID
     WHERE taskDays.createrID = ? AND isDone = 0 AND taskDays.createTime > ? AND options ->> 'form' = ? LIMIT 1`,
    userID,
    unixNow() - 10 * minute,
    form,
  )
  return twin && readDays(db, [twin.eventID])[0]
}

/** A day of a series can't be moved onto another one. */
function requireFreeDay(db: Database, day: DayRow, { deadline, title, rule }: Wish, reach: Reach) {
  if (day.repeatType === 'noRepeat' || rule.firstDay === null) return
  const other = dayInTheWay(db, day, rule.firstDay, reach)
  if (!other) return
  throw refuse('DAYID_COLLISION', {
    errorInfo: {
      appointment1: { name: title, start: deadline, end: deadline },
      appointment2: { name: other.title, start: other.deadline, end: other.deadline },
    },
  })
}

/** Answers for tasks and, under the tool's own path, for the entries of a tool. */
export function editRoute(app: FastifyInstance, path: string, preValidation?: preValidationAsyncHookHandler) {
  const { db } = app

  app.post<{ Body: TaskEditRequest }>(
    path,
    { ...(preValidation && { preValidation }), schema: { body }, bodyLimit: 5_000_000 },
    (request): TaskEditAnswer => {
      const { editOptions, basicData, silent } = request.body
      const { userID } = sessionOf(request)
      const author = { userID, ticket: basicData.ticket }
      const quorlID = requireQuorl(request, basicData.quorlID)
      const { timezone } = db.get<{ timezone: string }>('SELECT timezone FROM quorls WHERE ID = ?', quorlID)!
      const isNew = !Number(editOptions.taskID)
      const former = isNew ? undefined : openTask(request, editOptions)
      const list = listOfType(db, (editOptions.type ?? former?.type ?? 'TASK').replace('_TEMPLATE', ''), quorlID)
      const wish = readWish(db, request.body, list, timezone)
      const usedBefore = former && optionsOf(former).templateID
      wish.options.templateID = templateOf(db, userID, 'task', wish.options.templateID, usedBefore)

      const day = db.transaction(() => {
        if (!former) {
          const rights = formRights(db, userID, quorlID, list)
          if (!rights.create) throw new Refusal(403, 'You may not create such entries')
          keepToRights(wish, rights, userID)
          requirePeople(db, quorlID, list, wish)
          wish.options.form = hashOf(JSON.stringify(request.body))
          // Two templates may hold the same.
          const twin = wish.isTemplate ? undefined : sentBefore(db, userID, wish.options.form)
          if (twin) return twin
          const made = createTask(db, quorlID, list, wish, author, writeFieldValues(db, quorlID, request.body))
          if (!wish.isTemplate) rememberUse(db, userID, wish.options.templateID ?? 0)
          if (!wish.isTemplate && !silent) announce(made, userID, editOptions.sendCreateNotification !== false)
          return made
        }
        return change(request, former, wish, list)
      })
      return { success: true, event: taskEvents(db, userID, [day])[0]! }
    },
  )

  /** What has to be handed out first concerns nobody else yet. */
  function announce(day: DayRow, userID: number, isWanted: boolean) {
    if (day.state === 'inDispatch') tell(db, day, { action: 'add', userID, text: day.text }, dispatchersOf(db, day))
    else if (isWanted) tellOfSave(db, day, userID, null)
  }

  function change(request: FastifyRequest<{ Body: TaskEditRequest }>, day: DayRow, wish: Wish, list: TaskList): DayRow {
    const { editOptions, basicData, silent } = request.body
    const { userID } = sessionOf(request)
    const rights = rightsOn(db, day, userID)
    if (!rights.edit) throw new Refusal(403, 'You do not have the right to do this')
    if (Number(basicData.quorlID) !== day.quorlID) throw new Refusal(400, 'An entry stays in its quorl')
    const { list: formerList, module } = listOfType(db, day.type, day.quorlID)
    if (list.list !== formerList) throw new Refusal(400, 'An entry stays in its list')
    const inForm = formRights(db, userID, day.quorlID, list)
    if (list.module !== module && !inForm.create) throw new Refusal(403, 'You may not create such entries')
    wish.isTemplate = !!day.isTemplate
    // A draft is closed to all but its creator, so nobody else makes one of it.
    if (day.createrID !== userID) wish.isDraft = !!day.isDraft
    const chooseRecipients = inForm.chooseRecipients || rights.dispatch
    keepToRights(wish, { ...inForm, chooseRecipients }, userID, day)
    const former = recipientsOf(db, [day.eventID]).map(one => one.userID)
    const reach: Reach = editOptions.editMode === 'future' ? 'future' : 'onlyMe'
    requireFreeDay(db, day, wish, reach)
    // Whoever can't choose others may still correct a word when all of them have left.
    if (chooseRecipients) requirePeople(db, day.quorlID, list, wish)
    const changed = changeTask(db, day, wish, { userID, ticket: basicData.ticket }, reach, {
      createrID: rights.manage ? newCreater(request, day, userID) : day.createrID,
      createTime: day.createTime,
      ...writeFieldValues(db, day.quorlID, request.body, day),
    })
    // Whoever hands out an entry with changes has handed it out.
    const releases = rights.dispatch && recipientsOf(db, [day.eventID]).length > 0
    if (releases) doAction(db, changed, userID, { action: 'dispatch', taskID: day.taskID })
    else if (!wish.isTemplate && !silent) tellOfSave(db, changed, userID, former)
    return findDay(db, changed.taskID, changed.dayID)!
  }

  /** Only who answers for an entry can hand that over, or take it over. */
  function newCreater(request: FastifyRequest<{ Body: TaskEditRequest }>, day: DayRow, userID: number): number {
    const { becomeCreater, newCreaterID } = request.body.editOptions
    if (!becomeCreater && !newCreaterID) return day.createrID
    const wanted = Number(newCreaterID) || userID
    return peopleIn(db, day.quorlID, { user: [wanted] }, 'noMembers').length ? wanted : day.createrID
  }
}
