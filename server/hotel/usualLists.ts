import { createHash } from 'node:crypto'
import { defaultLanguage } from '../../api/catalogIDs.ts'
import type { TemplateKind } from '../../api/trees.ts'
import type { Database } from '../core/data/database.ts'
import type { Duty } from '../core/house/duties.ts'
import { addNode, type TreeName, type TreeNode } from '../core/house/trees.ts'
import { unixNow } from '../core/time/time.ts'
import { lostAndFound } from './equip.ts'
import { english, german, type Outlines } from './outlines.ts'

/** Who looks after what, by the ids of the groups. */
export type GroupsOfDuties = Partial<Record<Duty, number[]>>

export interface UsualList {
  tree: TreeName
  outline: string
  /** What holds for all of its types, and what each of them says itself. */
  ofRoot?: object
  of?: (name: string) => object
}

const outlines: Partial<Record<string, Outlines>> = {
  '': english,
  [defaultLanguage]: english,
  'de_DE.utf8.stavora': german,
}

/** The kinds and categories that people choose from, and who gets what they report. */
export function usualLists(words: Outlines, groups: GroupsOfDuties): UsualList[] {
  const goTo = (duty?: Duty) => {
    const group = duty && groups[duty]
    return group ? { defaultRecipients: { user: [], group } } : {}
  }
  return [
    {
      tree: 'taskCategories',
      outline: words.task,
      of: name => (name === words.usualTask ? { isDefault: true } : {}),
    },
    ...Object.entries(words.templates).map(([kind, outline]) => ({
      tree: `template ${kind as TemplateKind}` as const,
      outline,
    })),
    { tree: 'assetTypes', outline: words.machines },
    { tree: 'repairTypes', outline: words.repair, ofRoot: goTo('technics') },
    {
      tree: 'guestTypes',
      outline: words.guest,
      ofRoot: goTo('frontOffice'),
      of: name => goTo(words.guestDuties[name]),
    },
    {
      tree: `tmToolType_${lostAndFound.categoryTreeKey}`,
      outline: words.lostAndFound,
      ofRoot: goTo('frontOffice'),
    },
  ]
}

/** Adds what an outline tells below a node. */
export function plant(
  db: Database,
  { ID, ...place }: Pick<TreeNode, 'ID' | 'quorlID' | 'createTime'> & { tree: TreeName },
  outline: string,
  of: UsualList['of'] = () => ({}),
) {
  const way = [{ indent: -1, ID }]
  for (const line of outline.split('\n').filter(Boolean)) {
    const name = line.trim()
    const indent = line.indexOf(name)
    while (way.at(-1)!.indent >= indent) way.pop()
    way.push({ indent, ID: addNode(db, { ...place, parentID: way.at(-1)!.ID, name, fields: of(name) }) })
  }
}

/** What a hotel's lists were made by, and what each was like then. */
interface Given {
  by: string
  states: Record<string, string>
}

/** What tells whether somebody has changed a list. */
function stateOf(db: Database, tree: TreeName, quorlID: number): string {
  const nodes = db.all(
    `SELECT parentID, fields, iif(parentID IS NULL, '', name) AS name
     FROM treeNodes WHERE tree = ? AND quorlID = ? ORDER BY ID`,
    tree,
    quorlID,
  )
  return createHash('sha256').update(JSON.stringify(nodes)).digest('hex')
}

const isAtWork = (db: Database, quorlID: number) =>
  Boolean(
    db.get(
      `SELECT 1 WHERE EXISTS (SELECT 1 FROM tasks WHERE quorlID = ?1) OR EXISTS (SELECT 1 FROM assets WHERE quorlID = ?1)
         OR EXISTS (SELECT 1 FROM templates WHERE quorlID = ?1)`,
      quorlID,
    ),
  )

/**
 * Gives a hotel that has rooms its usual lists: once, and only those that are still empty. Until people work there, what
 * nobody has changed follows the hotel's language and groups, since many try the example before they bring their own file.
 */
export function giveUsualLists(db: Database, quorlID: number, groups: GroupsOfDuties) {
  const quorl = db.get<{ language: string; listsGiven: string | null }>(
    `SELECT language, listsGiven FROM quorls
     WHERE ID = ? AND EXISTS (SELECT 1 FROM workUnits WHERE quorlID = quorls.ID AND type = 'location')`,
    quorlID,
  )
  const words = quorl && outlines[quorl.language]
  const given: Given | null = JSON.parse(quorl?.listsGiven ?? 'null')
  const by = JSON.stringify([quorl?.language, groups])
  const isDone = given && (given.by === by || !Object.keys(groups).length || isAtWork(db, quorlID))
  if (!words || isDone) return

  const place = { quorlID, createTime: unixNow() }
  const states = usualLists(words, groups).flatMap(({ tree }) => {
    const [root, ...nodes] = db.all<TreeNode>(
      'SELECT * FROM treeNodes WHERE tree = ? AND quorlID = ? ORDER BY parentID IS NOT NULL',
      tree,
      quorlID,
    )
    if (!root || (given ? given.states[tree] !== stateOf(db, tree, quorlID) : nodes.length)) return []
    const { defaultRecipients, ...fields } = JSON.parse(root.fields)
    // Who has said for all types who gets them means those that come now, too.
    const isSaid = !given && defaultRecipients
    const { outline, ofRoot, of } = usualLists(words, isSaid ? {} : groups).find(one => one.tree === tree)!
    db.run('DELETE FROM treeNodes WHERE tree = ? AND quorlID = ? AND parentID IS NOT NULL', tree, quorlID)
    if (!isSaid) db.update('treeNodes', root.ID, { fields: JSON.stringify({ ...fields, ...ofRoot }) })
    plant(db, { ...place, tree, ID: root.ID }, outline, of)
    return isSaid ? [] : [[tree, stateOf(db, tree, quorlID)]]
  })
  db.update('quorls', quorlID, { listsGiven: JSON.stringify({ by, states: Object.fromEntries(states) }) })
}
