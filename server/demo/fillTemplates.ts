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
export function fillTemplates(stage: DemoContext, places: DemoQuorl[]) {
  for (const template of templates) addTemplate(stage, places[template.content.house]!, template)
  addWelcome(stage, places[0]!)
  remember(stage.db, stage.who('Tomás').ID, stage.now)
}

/** Adds the message that welcomes new users of the first hotel. */
function addWelcome({ db, who, when }: DemoContext, { quorlID, timezone }: DemoQuorl) {
  const createrID = who('Tomás').ID
  const createTime = when(800, timezone)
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

function addTemplate(
  stage: DemoContext,
  place: DemoQuorl,
  { type, content, options, isDraft, ...template }: DemoTemplate,
) {
  const { db, who } = stage
  const { quorlID, timezone } = place
  const userID = who(content.by).ID
  const word = type.toUpperCase()
  const list = listOfType(db, word, quorlID)
  const request = requestOf(stage, place, { ...content, type: `${word}_TEMPLATE` }, list.tree)
  const input = { ...parseTaskInput(db, request, list, timezone), isDraft: !!isDraft }
  const ticket = addFiles(stage, userID, content)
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
    categoryID: nodeID(db, place, `template ${type}`, template.category) ?? null,
    options: JSON.stringify(options),
    createrID: userID,
    createTime: stage.when(content.hoursAgo, timezone),
  })
}

const remember = (db: Database, userID: number, time: number) =>
  db.run(
    `INSERT INTO templateUses (templateID, userID, time)
     SELECT ID, ?, ? FROM templates WHERE title IN (SELECT value FROM json_each(?))`,
    userID,
    time,
    JSON.stringify(lastUsed),
  )
