import type { Database } from '../core/data/database.ts'
import { searchedWords } from '../entries/templates/records.ts'
import { createTask } from '../tasks/changing/store.ts'
import { parseTaskInput } from '../tasks/changing/form/formInput.ts'
import { listOfType } from '../tasks/taskLists.ts'
import { addFiles, nodeID, noFields, requestOf, type DemoQuorl } from './fillTasks.ts'
import type { DemoContext } from './demoContext.ts'
import { templates, type DemoTemplate } from './entries/templates.ts'

const lastUsed = ['Open the pool', 'Prepare a wedding']

/** Adds templates and drafts of tasks. */
export function fillTemplates(context: DemoContext, hotels: DemoQuorl[]) {
  for (const template of templates) addTemplate(context, hotels[template.content.house]!, template)
  addWelcome(context, hotels[0]!)
  recordLastUsed(context.db, context.personNamed('Tomás').ID, context.now)
}

/** Adds the message that welcomes new users of the first hotel. */
function addWelcome({ db, personNamed, timeAgo }: DemoContext, { quorlID, timezone }: DemoQuorl) {
  const createrID = personNamed('Tomás').ID
  const createTime = timeAgo(800, timezone)
  const entryID = db.insert('posts', {
    kind: 'handover',
    quorlID,
    title: 'Welcome, [first_name]!',
    text: '<p>Good to have you with us. Your uniform waits in the laundry, and lunch is at half past eleven.</p>',
    readPublic: 0,
    isTemplate: 1,
    createrID,
    createTime,
    lastAction: createTime,
  })
  const record = { title: 'Welcome to the team', description: 'For everybody who is registered' }
  const templateID = db.insert('templates', {
    type: 'handover',
    itemType: 'handover',
    kind: 'handover',
    entryID,
    quorlID,
    ...record,
    words: searchedWords(record),
    isDraft: 0,
    options: '{}',
    createrID,
    createTime,
  })
  db.run(
    `UPDATE quorls SET options = json_set(options, '$.welcomeTemplate', ?),
       products = json_insert(products, '$[#]', 'welcomeMessage') WHERE ID = ?`,
    templateID,
    quorlID,
  )
}

function addTemplate(context: DemoContext, hotel: DemoQuorl, template: DemoTemplate) {
  const { db, personNamed } = context
  const { quorlID, timezone } = hotel
  const { type, content, options, isDraft } = template
  const userID = personNamed(content.by).ID
  // The type of a task is "TASK", that of its template "TASK_TEMPLATE".
  const taskType = type.toUpperCase()
  const list = listOfType(db, taskType, quorlID)
  const request = requestOf(context, hotel, { ...content, type: `${taskType}_TEMPLATE` }, list.tree)
  const input = { ...parseTaskInput(db, request, list, timezone), isDraft: !!isDraft }
  const ticket = addFiles(context, userID, content)
  const { taskID } = createTask(db, quorlID, list, input, { userID, ticket }, noFields)
  const record = { title: isDraft ? '' : content.title, description: template.description ?? '' }
  db.insert('templates', {
    type,
    itemType: type,
    kind: 'task',
    entryID: taskID,
    quorlID,
    isDraft: isDraft ? 1 : 0,
    ...record,
    words: searchedWords(record),
    categoryID: nodeID(db, hotel, `template ${type}`, template.category) ?? null,
    options: JSON.stringify(options),
    createrID: userID,
    createTime: context.timeAgo(content.hoursAgo, timezone),
  })
}

/** Records that the user has just used some templates, which the app then offers first. */
const recordLastUsed = (db: Database, userID: number, time: number) =>
  db.run(
    `INSERT INTO templateUses (templateID, userID, time)
     SELECT ID, ?, ? FROM templates WHERE title IN (SELECT value FROM json_each(?))`,
    userID,
    time,
    JSON.stringify(lastUsed),
  )
