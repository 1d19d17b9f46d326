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
  const keysOf = ({ trees = [], categoryTreeKey = '' }: TmToolRecord) => [
    categoryTreeKey,
    ...trees.map(({ key }) => key),
  ]
  const tool = toolsOf(db, quorlID).find(tool => keysOf(tool).some(key => treeOfKey(key) === tree))
  return [tasksList, repairsList, guestsList].find(list => list.tree === tree) ?? (tool && toolList(tool))
}

export const typeErrors: EditedTree['errors'] = {
  missing: () => new HttpError(404, 'This no longer exists.'),
  otherQuorl: () => new HttpError(400, 'This can’t move to another hotel.'),
  belowItself: () => new HttpError(400, 'A type can not be child of itself.'),
  first: () => new HttpError(400, 'The first type of a hotel can’t be deleted.'),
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
  sent: TypeSaveRequest['additionalFields'],
  previous?: Fields,
) {
  const fields = tool?.trees?.find(({ key }) => treeOfKey(key) === tree)?.additionalFields ?? []
  const valueOf = (name: string) => {
    const value = sent && Object.hasOwn(sent, name) ? sent[name]?.value : undefined
    return isSet(value) && typeof value === 'object' ? JSON.stringify(value) : value
  }
  const all = { ...previous, ...Object.fromEntries(fields.map(({ name }) => [name, valueOf(name)])) }
  return Object.fromEntries(Object.entries(all).filter(([, value]) => isSet(value)))
}

/** Returns the settings that the type defines itself. All others are left out, and so inherited. */
function fieldsOf(db: Database, quorlID: number, type: TypeSaveRequest, previous: Fields): Fields {
  const people = (sent?: TypePeople | null) =>
    recipientsInQuorl(db, quorlID, { user: sent?.user, group: sent?.group ?? sent?.groups, all: hasValue(sent?.all) })
  const { needsAcception, needsEvaluation, needsResult, recipientEdit, finishType, escalation } = type
  const options = Object.entries({ needsAcception, needsEvaluation, needsResult, recipientEdit })
  const hasOptions = options.some(([, value]) => isSet(value))
  const isEscalated = escalation && hasValue(escalation.sendEscalation ?? true)
  const dataType = db.get<{ ID: number; name: string }>(
    "SELECT ID, name FROM dataTypes WHERE ID = ? AND quorlID = ? AND module = 'repair'",
    Number(type.dataTypeID) || 0,
    quorlID,
  )
  const fields: Fields = {
    ...previous,
    defaultRecipients: people(type.recipients),
    defaultObservers: people(type.observer),
    dispatcher: people(type.dispatcher),
    priority: type.priority,
    isPublic: type.public && (type.public === 'yes' ? '1' : '0'),
    config: hasOptions
      ? {
          ...Object.fromEntries(options.map(([name, value]) => [name, hasValue(value) ? 1 : 0])),
          finishType: Number(finishType ?? 1),
        }
      : undefined,
    notificationType: hasOptions ? previous.notificationType : undefined,
    notificationConfig: type.notificationConfig,
    escalationTimes: escalation && {
      escalationType: escalation.escalationType,
      escalationTime: isEscalated ? escalation.escalationTime : 'no',
    },
    configOptions: hasValue(type.showNameOnChilds) ? ['showNameOnChilds'] : undefined,
    dataTypeID: dataType?.ID,
    dataTypeName: dataType?.name,
  }
  return Object.fromEntries(Object.entries(fields).filter(([name, value]) => setsField(name, value)))
}

function saveType(request: FastifyRequest, tree: TreeName, type: TypeSaveRequest): Answer {
  const { server: app } = request
  return editorOf(app, tree).save(request, { ...type, ID: type.typeID || undefined }, (quorlID, previous) => {
    const list = listOfTree(app.db, tree, quorlID)!
    const additionalFields = defaultFieldValues(
      list,
      tree,
      type.additionalFields,
      previous.additionalFields as Fields | undefined,
    )
    return {
      ...fieldsOf(app.db, quorlID, type, previous),
      additionalFields: Object.keys(additionalFields).length ? additionalFields : undefined,
    }
  })
}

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
  function arrange(path: string, treeOf: (request: FastifyRequest) => TreeName, schema = {}) {
    app.post(`${path}/save`, { schema: { ...schema, body: saveBody } }, request =>
      saveType(request, treeOf(request), request.body),
    )
    app.post(`${path}/deleteType`, { schema: { ...schema, body: deleteBody } }, request =>
      deleteType(request, treeOf(request), request.body),
    )
  }
  arrange('/taskTypes', () => 'taskCategories')
  arrange('/repairTypes', () => 'repairTypes')
  arrange('/guestRequestTypes', () => 'guestTypes')
  arrange('/tmToolTypes', ({ query }) => treeOfKey((query as { key: string }).key), { querystring })
}
