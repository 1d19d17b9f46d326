import type { EditMode, TaskEditAnswer, TaskEditRequest } from '../../../api/tasks/taskEditing.ts'
import type { FastifyInstance, FastifyRequest, preValidationAsyncHookHandler } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/house/people.ts'
import { requireArea } from '../../core/house/rights.ts'
import { requireQuorl, sessionOf } from '../../core/house/access.ts'
import { Refusal, refuseForm } from '../../core/refusal.ts'
import { id, idOrNothing, record, single, text, textOrNull } from '../../core/requests/schemas.ts'
import { unixNow } from '../../core/time/time.ts'
import { editVersion, noteEdit } from '../../entries/editing/edits.ts'
import { filesIn } from '../../entries/files/attachments.ts'
import { endDraft } from '../../entries/templates/sent.ts'
import { rememberUse, templateOf } from '../../entries/templates/uses.ts'
import { doAction } from './acting.ts'
import { fieldValues, writeFieldValues } from '../fieldRows.ts'
import { listOfType, type TaskList } from '../kinds.ts'
import { openTask } from '../openTask.ts'
import { dispatchersOf, newCreater, peopleIn } from '../people.ts'
import { taskEvents } from '../reading/record.ts'
import { findDay, optionsOf, placeOfDay, readDays, recipientsOf, type DayRow } from '../rows.ts'
import { formRights, mayRead, rightsOn, type FormRights } from '../rights.ts'
import { goesOn, repeats } from '../series/series.ts'
import { formBody, minutes, time } from './formSchema.ts'
import { readWish, type Wish } from './saving.ts'
import { taskSeries } from './series.ts'
import { changeTask, createTask } from './store.ts'
import { involvedIn, leaveSeries, tellOfSave } from './tell.ts'

const fieldValue = record({ name: text(200) }, { value: {} })

const body = formBody(
  {
    editOptions: { type: text(60) },
    basicData: {
      priority: textOrNull(20),
      categoryID: idOrNothing,
      category: textOrNull(1000),
      includeInAnalytics: { type: 'boolean' },
      detailMeta: { ...record({}, { escalationType: textOrNull(50), escalationTime: minutes }), nullable: true },
      additionalFields: { type: 'array', items: fieldValue, maxItems: 200, nullable: true },
    },
    stateOptions: { finishType: { enum: ['one', 'all', 'coop'] } },
    timeOptions: { repeatEndDate: time },
  },
  {
    dataTypeID: idOrNothing,
    ignoreEscalationData: single,
    customFieldsValues: { type: 'array', items: record({ customFieldID: id }), maxItems: 500, nullable: true },
  },
)

/** What somebody may not decide stays as it was. Without a former day it is as usual: her own work, and no secret. */
function keepToRights(wish: Wish, rights: FormRights, userID: number, former?: DayRow) {
  const isPublished = wish.isTemplate && !wish.isDraft && (!former || former.isDraft)
  if (isPublished && !rights.publishTemplate) throw new Refusal(403, 'You are not allowed to do this.')
  const { recipients } = former ? optionsOf(former) : { recipients: { user: [userID], group: [] } }
  if (!rights.chooseRecipients) wish.options.recipients = recipients
  if (!rights.hide) wish.isPublic = former?.isPublic ?? 1
}

function requirePeople(db: Database, quorlID: number, { lock }: TaskList, { options, isTemplate }: Wish) {
  if (isTemplate || peopleIn(db, quorlID, options.recipients, lock).length) return
  if (options.dispatcher && peopleIn(db, quorlID, options.dispatcher, lock).length) return
  throw refuseForm('NO_VALID_USER_LEFT')
}

/** An entry stays in its list. With another type it may come under another right. */
function rightsInForm(db: Database, userID: number, day: DayRow, list: TaskList): FormRights {
  const former = listOfType(db, day.type, day.quorlID)
  if (list.list !== former.list) throw new Refusal(400, 'validationFailure')
  const rights = formRights(db, userID, day.quorlID, list)
  if (list.module !== former.module && !rights.create) throw new Refusal(403, 'You are not allowed to do this.')
  return rights
}

/** What a form doesn't say of an entry that it changes. */
function keepFormer(wish: Wish, day: DayRow, userID: number) {
  wish.isTemplate = !!day.isTemplate
  if (wish.keepsEscalation) {
    const { escalationType, escalationTime } = optionsOf(day)
    Object.assign(wish.options, { escalationType, escalationTime })
  }
  // A draft is closed to all but its creator, so nobody else makes one of it.
  if (day.createrID !== userID) wish.isDraft = !!day.isDraft
}

/** All that a form can change of it. */
const contentOf = (db: Database, day: DayRow) =>
  JSON.stringify([
    { ...day, versionID: 0, stateTime: 0, customFieldPoolID: 0 },
    fieldValues(db, day.customFieldPoolID ?? 0),
    filesIn(db, placeOfDay(day)),
  ])

/**
 * Notes before a change how the entry is, and gives the call that tells people afterwards what has changed. Where the day is
 * over, they hear of the next one that changes with it.
 */
function prepareToTell(db: Database, day: DayRow, mode: EditMode) {
  const [shown = day] = mode === 'future' && day.state === 'done' ? readDays(db, taskSeries.nextOf(db, day)) : []
  const involved = involvedIn(db, shown, mode)
  const former = contentOf(db, shown)
  return (changed: DayRow, userID: number, isWanted: boolean) => {
    // With the end of its series the next day is gone.
    const [now = changed] = readDays(db, [shown.eventID])
    if (contentOf(db, now) !== former) tellOfSave(db, now, userID, involved, isWanted)
    // Where the series had ended, they were told so.
    const isBack = mode === 'future' && repeats(day) && !goesOn(day) && goesOn(changed)
    const [next] = isBack ? readDays(db, taskSeries.nextOf(db, changed)) : []
    if (next) tellOfSave(db, next, userID, { ...involvedIn(db, next, mode), people: [], turns: new Map() }, isWanted)
  }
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
      const timezone = timezoneOfQuorl(db, quorlID)
      const isNew = !Number(editOptions.taskID)
      const former = isNew ? undefined : openTask(request, editOptions)
      const list = listOfType(db, (editOptions.type ?? former?.type ?? 'TASK').replace('_TEMPLATE', ''), quorlID)
      const wish = readWish(db, request.body, list, timezone)
      const usedBefore = former && optionsOf(former).templateID
      wish.options.templateID = templateOf(db, userID, 'task', wish.options.templateID, usedBefore)

      const save = () => {
        if (!former) {
          const rights = formRights(db, userID, quorlID, list)
          // Whoever may change an entry keeps what she has half done, and drafts are nobody else's business.
          if (wish.isDraft) requireArea(request, quorlID, list.lock)
          else if (!rights.create) throw new Refusal(403, 'You are not allowed to do this.')
          keepToRights(wish, rights, userID)
          requirePeople(db, quorlID, list, wish)
          const made = createTask(db, quorlID, list, wish, author, writeFieldValues(db, quorlID, request.body))
          if (!wish.isTemplate) rememberUse(db, userID, wish.options.templateID ?? 0)
          // What has to be handed out first is always told to those who do that.
          const isWanted = editOptions.sendCreateNotification !== false || made.state === 'inDispatch'
          if (!wish.isTemplate && !silent && isWanted) tellOfSave(db, made, userID)
          return made
        }
        return change(request, former, wish, list)
      }
      const day = db.transaction(() => {
        const saved = save()
        endDraft(request, isNew)
        return saved
      })
      const version = editVersion(db, placeOfDay(day))
      const isLost = !mayRead(db, day, userID)
      return { success: true, event: taskEvents(db, userID, [day])[0]!, editVersion: version, isLost }
    },
  )

  function change(request: FastifyRequest<{ Body: TaskEditRequest }>, day: DayRow, wish: Wish, list: TaskList): DayRow {
    const { editOptions, basicData, silent } = request.body
    const { userID } = sessionOf(request)
    const rights = rightsOn(db, day, userID)
    if (!rights.edit) throw new Refusal(403, 'You are not allowed to do this.')
    noteEdit(request, placeOfDay(day))
    if (Number(basicData.quorlID) !== day.quorlID) throw new Refusal(400, 'This can’t move to another hotel.')
    const inForm = rightsInForm(db, userID, day, list)
    const chooseRecipients = inForm.chooseRecipients || rights.dispatch
    keepFormer(wish, day, userID)
    // Who may read the results is up to whoever they were given to. Where one does it for all, all read the answers.
    if (!rights.manage && !day.isTemplate) {
      const { privateResult, finishType } = optionsOf(day)
      wish.options.privateResult = privateResult
      if (privateResult && finishType === 'all' && !rights.dispatch) wish.options.finishType = finishType
    }
    keepToRights(wish, { ...inForm, chooseRecipients }, userID, day)

    const mode = editOptions.editMode === 'future' ? 'future' : 'onlyMe'
    const tellOfChange = prepareToTell(db, day, mode)
    const former = contentOf(db, day)
    taskSeries.requireFreeDay(db, day, wish, mode)
    // Whoever can't choose others may still correct a word when all of them have left.
    if (chooseRecipients) requirePeople(db, day.quorlID, list, wish)
    if (mode === 'onlyMe') {
      const stay =
        day.state === 'inDispatch'
          ? dispatchersOf(db, day)
          : peopleIn(db, day.quorlID, wish.options.recipients, list.lock)
      leaveSeries(db, day, (person, next) => !stay.includes(person) || next.deadline < wish.deadline)
    }
    const changed = changeTask(db, day, wish, { userID, ticket: basicData.ticket }, mode, {
      createrID: rights.manage ? newCreater(db, day, editOptions, userID, 'noMembers') : day.createrID,
      createTime: day.createTime,
      ...writeFieldValues(db, day.quorlID, request.body, day),
    })
    if (contentOf(db, changed) !== former) {
      const firstDay = repeats(day) ? changed.planned : null
      const lastDay = mode === 'onlyMe' ? firstDay : null
      db.insert('taskEdits', { taskID: day.taskID, userID, createTime: unixNow(), firstDay, lastDay })
    }
    // Whoever hands out an entry with changes has handed it out.
    const releases = rights.dispatch && recipientsOf(db, [day.eventID]).length > 0
    if (releases) doAction(db, changed, userID, { action: 'dispatch', taskID: day.taskID })
    else if (!wish.isTemplate && !silent) tellOfChange(changed, userID, editOptions.sendCreateNotification !== false)
    return findDay(db, changed.taskID, changed.dayID)!
  }
}
