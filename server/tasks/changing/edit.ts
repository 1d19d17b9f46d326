import type { TaskEditAnswer, TaskEditRequest } from '../../../api/tasks/taskEditing.ts'
import type { FastifyInstance, FastifyRequest, preValidationAsyncHookHandler } from 'fastify'
import type { Database } from '../../core/data/database.ts'
import { timezoneOfQuorl } from '../../core/org/people.ts'
import { requireArea } from '../../core/org/rights.ts'
import { requireQuorl, sessionOf } from '../../core/org/access.ts'
import { HttpError, formError } from '../../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  objectSchema,
  scalarSchema,
  stringSchema,
  nullableStringSchema,
} from '../../core/requests/schemas.ts'
import { editVersion, recordEdit } from '../../entries/editing/edits.ts'
import { endDraft } from '../../entries/templates/sentDrafts.ts'
import { recordTemplateUse, templateOf } from '../../entries/templates/recentTemplates.ts'
import { applyStatusAction } from './statusActions.ts'
import { changeTask } from './changeTask.ts'
import { storeFieldValues } from '../customFieldValues.ts'
import { listOfType, type TaskList } from '../taskLists.ts'
import { openTask } from '../openTask.ts'
import { newCreater, usersIn } from '../people.ts'
import { taskEvents } from '../reading/record.ts'
import { findOccurrence, optionsOf, taskRef, recipientsOf, type OccurrenceRow } from '../rows.ts'
import { formRights, mayRead, rightsOn } from '../rights.ts'
import { requireFreeDay } from '../series/requireFreeDay.ts'
import { formBody, minutes, time } from './form/formSchema.ts'
import { parseTaskInput, type TaskInput } from './form/formInput.ts'
import { permittedChange, permittedInput } from './form/permittedInput.ts'
import { taskSeriesKind } from './series.ts'
import { createTask } from './store.ts'
import { notifyOfChange, notifyOfNewTask } from './notifications/notify.ts'

const fieldValue = objectSchema({ name: stringSchema(200) }, { value: {} })

const body = formBody(
  {
    editOptions: { type: stringSchema(60) },
    basicData: {
      priority: nullableStringSchema(20),
      categoryID: optionalIdSchema,
      category: nullableStringSchema(1000),
      includeInAnalytics: { type: 'boolean' },
      detailMeta: {
        ...objectSchema({}, { escalationType: nullableStringSchema(50), escalationTime: minutes }),
        nullable: true,
      },
      additionalFields: { type: 'array', items: fieldValue, maxItems: 200, nullable: true },
    },
    stateOptions: { finishType: { enum: ['one', 'all', 'coop'] } },
    timeOptions: { repeatEndDate: time },
  },
  {
    dataTypeID: optionalIdSchema,
    ignoreEscalationData: scalarSchema,
    customFieldsValues: {
      type: 'array',
      items: objectSchema({ customFieldID: idSchema }),
      maxItems: 500,
      nullable: true,
    },
  },
)

/** Throws if nobody who works in the hotel can do the task or dispatch it. */
function requireRecipients(db: Database, quorlID: number, { lock }: TaskList, { options, isTemplate }: TaskInput) {
  if (isTemplate) return
  const recipients = usersIn(db, quorlID, options.recipients, lock)
  if (recipients.length) return
  const dispatchers = options.dispatcher ? usersIn(db, quorlID, options.dispatcher, lock) : []
  if (!dispatchers.length) throw formError('NO_VALID_USER_LEFT')
}

/**
 * Returns what the user may change in this form. A task can't move to another list, and another type may need another
 * permission.
 */
function rightsInForm(db: Database, userID: number, occurrence: OccurrenceRow, list: TaskList) {
  const previous = listOfType(db, occurrence.type, occurrence.quorlID)
  if (list.list !== previous.list) throw new HttpError(400, 'validationFailure')
  const rights = formRights(db, userID, occurrence.quorlID, list)
  if (list.module !== previous.module && !rights.create)
    throw new HttpError(403, 'You don’t have permission to do this.')
  const { manage, dispatch } = rightsOn(db, occurrence, userID)
  return { ...rights, manage, dispatch, chooseRecipients: rights.chooseRecipients || dispatch }
}

type EditRequest = FastifyRequest<{ Body: TaskEditRequest }>

/** Route that creates and edits tasks, or entries of a tool if it is registered with the tool's path. */
export function taskEditRoute(app: FastifyInstance, path: string, preValidation?: preValidationAsyncHookHandler) {
  const options = { schema: { body }, bodyLimit: 5_000_000 }
  app.post<{ Body: TaskEditRequest }>(path, preValidation ? { ...options, preValidation } : options, saveTask)
}

function saveTask(request: EditRequest): TaskEditAnswer {
  const { db } = request.server
  const { editOptions, basicData } = request.body
  const { userID } = sessionOf(request)
  const quorlID = requireQuorl(request, basicData.quorlID)
  const previous = Number(editOptions.taskID) ? openTask(request, editOptions) : undefined
  const type = editOptions.type ?? previous?.type ?? 'TASK'
  const list = listOfType(db, type.replace('_TEMPLATE', ''), quorlID)
  const input = parseTaskInput(db, request.body, list, timezoneOfQuorl(db, quorlID))
  const previousTemplateID = previous && optionsOf(previous).templateID
  input.options.templateID = templateOf(db, userID, 'task', input.options.templateID, previousTemplateID)

  const occurrence = db.transaction(() => {
    const saved = previous ? changeByForm(request, previous, input, list) : createByForm(request, quorlID, input, list)
    endDraft(request, !previous)
    return saved
  })
  const version = editVersion(db, taskRef(occurrence))
  const isLost = !mayRead(db, occurrence, userID)
  return { success: true, event: taskEvents(db, userID, [occurrence])[0]!, editVersion: version, isLost }
}

/** Creates a task from the input of the form, if the user may do that, and notifies users. */
function createByForm(request: EditRequest, quorlID: number, requested: TaskInput, list: TaskList): OccurrenceRow {
  const { db } = request.server
  const { editOptions, basicData, silent } = request.body
  const { userID } = sessionOf(request)
  const rights = formRights(db, userID, quorlID, list)
  // Creating a draft needs no permission to create tasks: users who may only edit tasks need drafts, too, and nobody
  // else can see them.
  if (requested.isDraft) requireArea(request, quorlID, list.lock)
  else if (!rights.create) throw new HttpError(403, 'You don’t have permission to do this.')
  const input = permittedInput(requested, rights, userID)
  requireRecipients(db, quorlID, list, input)

  const author = { userID, ticket: basicData.ticket }
  const created = createTask(db, quorlID, list, input, author, storeFieldValues(db, quorlID, request.body))
  if (input.isTemplate) return created
  recordTemplateUse(db, userID, input.options.templateID ?? 0)
  // Always notify dispatchers: nobody else can assign the task.
  const isWanted = editOptions.sendCreateNotification !== false || created.state === 'inDispatch'
  if (!silent && isWanted) notifyOfNewTask(db, created, userID)
  return created
}

/** Applies the input of the form to a task, as far as the user may do that, and notifies users. */
function changeByForm(
  request: EditRequest,
  previous: OccurrenceRow,
  requested: TaskInput,
  list: TaskList,
): OccurrenceRow {
  const { db } = request.server
  const { editOptions, basicData, silent } = request.body
  const { userID } = sessionOf(request)
  const { taskID, quorlID } = previous
  if (!rightsOn(db, previous, userID).edit) throw new HttpError(403, 'You don’t have permission to do this.')
  recordEdit(request, taskRef(previous))
  if (Number(basicData.quorlID) !== quorlID) throw new HttpError(400, 'This can’t be moved to another hotel.')
  const rights = rightsInForm(db, userID, previous, list)
  const input = permittedChange(requested, previous, rights, userID)
  const mode = editOptions.editMode === 'future' ? 'future' : 'onlyMe'
  requireFreeDay(db, taskSeriesKind, previous, input, mode)
  // Skip this check for users who can't choose recipients: they may still correct the text after all recipients have
  // left.
  if (rights.chooseRecipients) requireRecipients(db, quorlID, list, input)

  const author = { userID, ticket: basicData.ticket }
  const { occurrence, changes } = changeTask(db, previous, input, author, mode, {
    createrID: rights.manage ? newCreater(db, previous, editOptions, userID, 'noMembers') : previous.createrID,
    createTime: previous.createTime,
    ...storeFieldValues(db, quorlID, request.body, previous),
  })
  const isDispatched = rights.dispatch && recipientsOf(db, [previous.eventID]).length > 0
  if (isDispatched) {
    // A dispatcher who saves the task with recipients dispatches it.
    applyStatusAction(db, occurrence, userID, { action: 'dispatch', taskID })
  } else if (!input.isTemplate && !silent) {
    const isWanted = editOptions.sendCreateNotification !== false
    for (const change of changes) {
      notifyOfChange(db, change, { type: 'edit', isWanted }, { userID, text: change.after.occurrence.text })
    }
  }
  return findOccurrence(db, taskID, occurrence.dayID)!
}
