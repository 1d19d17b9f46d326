import type { Answer } from '../../api/common.ts'
import { hasValue } from '../../api/common.ts'
import type { TmToolRecord } from '../../api/org/directory.ts'
import { isSet, setsField } from '../../api/org/inheritance.ts'
import type { TypeDeleteRequest, TypePeople, TypeSaveRequest } from '../../api/tasks/taskTypes.ts'
import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Database } from '../core/data/database.ts'
import { toolsOf } from '../core/org/tools.ts'
import type { TreeName } from '../core/org/trees.ts'
import { HttpError } from '../core/httpError.ts'
import {
  idSchema,
  optionalIdSchema,
  objectSchema,
  scalarSchema,
  stringSchema,
  unused,
} from '../core/requests/schemas.ts'
import { recordChange } from '../entries/editing/edits.ts'
import { treeEditRoutes, type EditedTree } from '../entries/trees/treeEditor.ts'
import { recipientsInQuorl } from '../core/org/recipientsInQuorl.ts'
import { guestsList, repairsList, tasksList, toolList, type TaskList } from './taskLists.ts'

type Fields = Record<string, unknown>

const treeOfKey = (key: string): TreeName => `tmToolType_${key}`

/** Returns the list whose entries have their types in this tree. A tool may have several trees. */
function listOfTree(db: Database, tree: TreeName, quorlID: number): TaskList | undefined {
  const hasTree = ({ trees = [], categoryTreeKey = '' }: TmToolRecord) => {
    const keys = [categoryTreeKey, ...trees.map(({ key }) => key)]
    return keys.some(key => treeOfKey(key) === tree)
  }
  const tool = toolsOf(db, quorlID).find(hasTree)
  const builtInList = [tasksList, repairsList, guestsList].find(list => list.tree === tree)
  return builtInList ?? (tool && toolList(tool))
}

export const typeErrors: EditedTree['errors'] = {
  missing: () => new HttpError(404, 'This no longer exists.'),
  otherQuorl: () => new HttpError(400, 'This can’t be moved to another hotel.'),
  belowItself: () => new HttpError(400, 'A type can not be child of itself.'),
  first: () => new HttpError(400, '“All types” can’t be deleted.'),
}

const editorOf = (app: FastifyInstance, tree: TreeName) =>
  treeEditRoutes(app, {
    tree,
    right: quorlID => [listOfTree(app.db, tree, quorlID)?.module ?? '', 'editCategoryTree'],
    errors: typeErrors,
  })

/**
 * Returns the default values that a type defines for the fields of its tool. Lists are stored as JSON text, as forms
 * expect them.
 */
function defaultFieldValues(
  { tool }: TaskList,
  tree: TreeName,
  requested: TypeSaveRequest['additionalFields'],
  previous?: Fields,
): Fields {
  const treeOfTool = tool?.trees?.find(({ key }) => treeOfKey(key) === tree)
  const values: Fields = { ...previous }
  for (const { name } of treeOfTool?.additionalFields ?? []) {
    const value = requested && Object.hasOwn(requested, name) ? requested[name]?.value : undefined
    const isList = isSet(value) && typeof value === 'object'
    values[name] = isList ? JSON.stringify(value) : value
  }
  return Object.fromEntries(Object.entries(values).filter(([, value]) => isSet(value)))
}

/** Returns how tasks of a type are completed. Undefined if the type inherits all of these settings. */
function configOf({
  needsAcception,
  needsEvaluation,
  needsResult,
  recipientEdit,
  finishType,
}: TypeSaveRequest): Fields | undefined {
  const flags = Object.entries({ needsAcception, needsEvaluation, needsResult, recipientEdit })
  if (!flags.some(([, value]) => isSet(value))) return undefined
  const config: Fields = Object.fromEntries(flags.map(([name, value]) => [name, hasValue(value) ? 1 : 0]))
  config.finishType = Number(finishType ?? 1)
  return config
}

function escalationTimesOf({ escalation }: TypeSaveRequest) {
  if (!escalation) return escalation
  const { escalationType, escalationTime, sendEscalation } = escalation
  const isEscalated = hasValue(sendEscalation ?? true)
  return { escalationType, escalationTime: isEscalated ? escalationTime : 'no' }
}

/** Returns the settings that the type defines itself. All others are left out, and so inherited. */
function fieldsOf(db: Database, quorlID: number, type: TypeSaveRequest, previous: Fields): Fields {
  const peopleIn = (selection?: TypePeople | null) =>
    recipientsInQuorl(db, quorlID, {
      user: selection?.user,
      group: selection?.group ?? selection?.groups,
      all: hasValue(selection?.all),
    })
  const config = configOf(type)
  const dataType = db.get<{ ID: number; name: string }>(
    "SELECT ID, name FROM dataTypes WHERE ID = ? AND quorlID = ? AND module = 'repair'",
    Number(type.dataTypeID) || 0,
    quorlID,
  )
  const fields: Fields = {
    ...previous,
    defaultRecipients: peopleIn(type.recipients),
    defaultObservers: peopleIn(type.observer),
    dispatcher: peopleIn(type.dispatcher),
    priority: type.priority,
    isPublic: type.public && (type.public === 'yes' ? '1' : '0'),
    config,
    notificationType: config ? previous.notificationType : undefined,
    notificationConfig: type.notificationConfig,
    escalationTimes: escalationTimesOf(type),
    configOptions: hasValue(type.showNameOnChilds) ? ['showNameOnChilds'] : undefined,
    dataTypeID: dataType?.ID,
    dataTypeName: dataType?.name,
  }
  return Object.fromEntries(Object.entries(fields).filter(([name, value]) => setsField(name, value)))
}

function saveType(request: FastifyRequest, tree: TreeName, type: TypeSaveRequest): Answer {
  const { server: app } = request
  const node = { ...type, ID: type.typeID || undefined }
  return editorOf(app, tree).save(request, node, (quorlID, previous) => {
    const list = listOfTree(app.db, tree, quorlID)!
    const previousValues = previous.additionalFields as Fields | undefined
    const additionalFields = defaultFieldValues(list, tree, type.additionalFields, previousValues)
    const hasDefaults = Object.keys(additionalFields).length > 0
    return {
      ...fieldsOf(app.db, quorlID, type, previous),
      additionalFields: hasDefaults ? additionalFields : undefined,
    }
  })
}

/** Returns the IDs of open tasks that have one of these types. */
const openEntriesOf = (db: Database, { list }: TaskList, quorlID: number, types: number[]) =>
  db
    .all<{ ID: number }>(
      `SELECT DISTINCT taskID AS ID FROM taskDays
       WHERE quorlID = ? AND list = ? AND isDone = 0 AND categoryID IN (SELECT value FROM json_each(?))`,
      quorlID,
      list,
      JSON.stringify(types),
    )
    .map(({ ID }) => ID)

/** Moves the entries of deleted types to the type above, including templates and the content for future occurrences. */
function moveToParentType(db: Database, { list }: TaskList, quorlID: number, parentID: number, deletedIDs: number[]) {
  const above = db.get<{ ID: number }>('SELECT ID FROM treeNodes WHERE ID = ? AND parentID IS NOT NULL', parentID)
  const change = [above?.ID ?? null, JSON.stringify(deletedIDs), quorlID, list]
  const hasDeletedTypeSql = 'categoryID IN (SELECT value FROM json_each(?2))'
  const isInListSql = "quorlID = ?3 AND list IN (?4, 'template')"
  db.run(`UPDATE taskDays SET categoryID = ?1 WHERE ${isInListSql} AND ${hasDeletedTypeSql}`, ...change)
  db.run(
    `UPDATE taskVersions SET categoryID = ?1 WHERE ${hasDeletedTypeSql} AND ID IN (
       SELECT versionID FROM taskDays WHERE ${isInListSql}
       UNION ALL SELECT versionID FROM tasks WHERE ${isInListSql})`,
    ...change,
  )
}

function deleteType(request: FastifyRequest, tree: TreeName, { typeID, recursive }: TypeDeleteRequest): Answer {
  const { server: app } = request
  return editorOf(app, tree).remove(request, typeID, hasValue(recursive), (parentID, deletedIDs, quorlID) => {
    const list = listOfTree(app.db, tree, quorlID)!
    if (list.tree !== tree) return
    for (const ID of openEntriesOf(app.db, list, quorlID, deletedIDs)) recordChange(request, { kind: 'task', ID })
    moveToParentType(app.db, list, quorlID, parentID, deletedIDs)
  })
}

const ids = { type: 'array', items: idSchema, maxItems: 10_000 }
const people = { ...objectSchema({}, { user: ids, group: ids, groups: ids, all: scalarSchema }), nullable: true }
const minutes = {
  anyOf: [
    { type: 'integer', minimum: 1, maximum: 9_999_999 },
    { type: 'string', pattern: '^(no|[1-9][0-9]{0,6})$' },
  ],
}
const saveBody = objectSchema<TypeSaveRequest>(
  { name: stringSchema(250) },
  {
    typeID: optionalIdSchema,
    parentID: optionalIdSchema,
    recipients: people,
    observer: people,
    dispatcher: people,
    priority: { enum: ['low', 'normal', 'high', 'max', null] },
    public: { enum: ['yes', 'no', null] },
    needsEvaluation: scalarSchema,
    needsResult: scalarSchema,
    needsAcception: scalarSchema,
    recipientEdit: scalarSchema,
    finishType: { enum: [0, 1, 2, '0', '1', '2', null] },
    notificationConfig: { type: 'array', items: stringSchema(50), maxItems: 50, nullable: true },
    escalation: {
      ...objectSchema({ escalationType: stringSchema(50), escalationTime: minutes }, { sendEscalation: scalarSchema }),
      nullable: true,
    },
    showNameOnChilds: scalarSchema,
    dataTypeID: optionalIdSchema,
    key: unused,
    additionalFields: {
      type: 'object',
      additionalProperties: { ...objectSchema({}, { value: {} }), nullable: true },
      maxProperties: 200,
      nullable: true,
    },
  },
)
const deleteBody = objectSchema<TypeDeleteRequest>({ typeID: idSchema }, { recursive: scalarSchema, key: unused })
const querystring = objectSchema({ key: stringSchema(50, 1) })

/** Routes by which administrators edit the types of tasks, repairs, guest requests and tools. */
export function taskTypeRoutes(app: FastifyInstance) {
  /** Adds the routes of one tree. The trees of tools are named in the request. */
  function addRoutes(path: string, treeOf: (request: FastifyRequest) => TreeName, schema = {}) {
    app.post(`${path}/save`, { schema: { ...schema, body: saveBody } }, request =>
      saveType(request, treeOf(request), request.body),
    )
    app.post(`${path}/deleteType`, { schema: { ...schema, body: deleteBody } }, request =>
      deleteType(request, treeOf(request), request.body),
    )
  }
  addRoutes('/taskTypes', () => 'taskCategories')
  addRoutes('/repairTypes', () => 'repairTypes')
  addRoutes('/guestRequestTypes', () => 'guestTypes')
  addRoutes('/tmToolTypes', ({ query }) => treeOfKey((query as { key: string }).key), { querystring })
}
