import { createHash } from 'node:crypto'
import { outlines } from '../../api/house/outlines.ts'
import type { Database } from '../core/data/database.ts'
import type { Duty } from '../core/house/duties.ts'
import { addNode, type TreeName, type TreeNode } from '../core/house/trees.ts'
import { textsOf, type Texts } from '../core/texts.ts'
import { unixNow } from '../core/time/time.ts'

/** Who looks after what, by the ids of the groups. */
export type GroupsOfDuties = Partial<Record<Duty, number[]>>

interface Recipients {
  defaultRecipients?: { user: number[]; group: number[] }
}

export interface UsualList {
  tree: TreeName
  outline: string
  /** What holds for all of its types, and what each of them says itself. */
  ofRoot?: Recipients & { config?: { recipientEdit: 1 } }
  of?: (name: string) => object
}

/** Who gets what is reported, unless its type names others. */
const dutyOf: Partial<Record<TreeName, Duty>> = {
  repairTypes: 'technics',
  guestTypes: 'frontOffice',
  tmToolType_lostAndFound: 'frontOffice',
}

/**
 * Whoever gets one of these knows more than who has reported it: that an outside company has to repair it, or in which safe
 * the front office keeps it.
 */
const completedLater = new Set<TreeName>(['repairTypes', 'tmToolType_lostAndFound'])

function goTo(groups: GroupsOfDuties, duty?: Duty): Recipients {
  const group = duty && groups[duty]
  return group ? { defaultRecipients: { user: [], group } } : {}
}

/** The kinds and categories that people choose from, and who gets what they report. */
export function usualLists({ t }: Texts, groups: GroupsOfDuties): UsualList[] {
  const word = (name: string) => t(name, 'lists')
  const usualTask = word('General')
  const guestDuties: Record<string, Duty> = {
    [word('Room')]: 'rooms',
    [word('Food and drink')]: 'food',
    [word('Temperature')]: 'technics',
  }
  const of: Partial<Record<TreeName, UsualList['of']>> = {
    taskCategories: name => (name === usualTask ? { isDefault: true } : {}),
    guestTypes: name => goTo(groups, guestDuties[name]),
  }
  return (Object.keys(outlines) as (keyof typeof outlines)[]).map(tree => ({
    tree,
    outline: outlines[tree].replace(/\S.*/g, word),
    ofRoot: { ...(completedLater.has(tree) && { config: { recipientEdit: 1 } }), ...goTo(groups, dutyOf[tree]) },
    of: of[tree],
  }))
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
  if (!quorl) return
  const texts = textsOf(quorl.language)
  const given: Given | null = JSON.parse(quorl.listsGiven ?? 'null')
  const by = JSON.stringify([quorl.language, groups])
  if (given && (given.by === by || !Object.keys(groups).length || isAtWork(db, quorlID))) return

  const place = { quorlID, createTime: unixNow() }
  const states = usualLists(texts, groups).flatMap(({ tree }) => {
    const [root, ...nodes] = db.all<TreeNode>(
      'SELECT * FROM treeNodes WHERE tree = ? AND quorlID = ? ORDER BY parentID IS NOT NULL',
      tree,
      quorlID,
    )
    if (!root || (given ? given.states[tree] !== stateOf(db, tree, quorlID) : nodes.length)) return []
    const { defaultRecipients, ...fields } = JSON.parse(root.fields)
    // Who has said for all types who gets them means those that come now, too.
    const isSaid = !given && defaultRecipients
    const { outline, ofRoot, of } = usualLists(texts, isSaid ? {} : groups).find(one => one.tree === tree)!
    db.run('DELETE FROM treeNodes WHERE tree = ? AND quorlID = ? AND parentID IS NOT NULL', tree, quorlID)
    if (!isSaid) db.update('treeNodes', root.ID, { fields: JSON.stringify({ ...ofRoot, ...fields }) })
    plant(db, { ...place, tree, ID: root.ID }, outline, of)
    return isSaid ? [] : [[tree, stateOf(db, tree, quorlID)]]
  })
  db.update('quorls', quorlID, { listsGiven: JSON.stringify({ by, states: Object.fromEntries(states) }) })
}

/**
 * Where a type names only groups that the file no longer has, those who look after such things now get it, besides whoever is
 * still in the former ones.
 */
export function renewRecipients(db: Database, quorlID: number, groups: GroupsOfDuties) {
  const given = db.get<{ by: string | null }>("SELECT listsGiven ->> '$.by' AS by FROM quorls WHERE ID = ?", quorlID)
  if (!given?.by || !Object.keys(groups).length) return
  // What people work with keeps the language that it began in.
  const [language] = JSON.parse(given.by)
  for (const { tree, ofRoot, of } of usualLists(textsOf(language), groups)) {
    const left = db.all<Pick<TreeNode, 'ID' | 'parentID' | 'name'> & { former: string }>(
      `SELECT ID, parentID, name,
         (SELECT json_group_array(DISTINCT groupID) FROM groupMembers JOIN memberships USING (userID)
          WHERE memberships.quorlID = treeNodes.quorlID AND isActivated != '0'
            AND groupID IN (SELECT value FROM json_each(fields, '$.defaultRecipients.group'))) AS former
       FROM treeNodes
       WHERE tree = ? AND quorlID = ? AND fields -> '$.defaultRecipients.user' = '[]'
         AND fields -> '$.defaultRecipients.group' != '[]'
         AND NOT EXISTS (SELECT 1 FROM json_each(fields, '$.defaultRecipients.group') AS named
           WHERE named.value IN (SELECT value FROM json_each(?)))`,
      tree,
      quorlID,
      JSON.stringify(Object.values(groups).flat()),
    )
    for (const { ID, parentID, name, former } of left) {
      const now: Recipients = (parentID === null ? ofRoot : of?.(name)) ?? {}
      const group = [...(JSON.parse(former) as number[]), ...(now.defaultRecipients?.group ?? [])]
      // Below the first one a type may leave it to those above.
      if (!group.length && parentID === null) continue
      const defaultRecipients = group.length ? { user: [], group } : null
      db.run(
        'UPDATE treeNodes SET fields = json_patch(fields, ?) WHERE ID = ?',
        JSON.stringify({ defaultRecipients }),
        ID,
      )
    }
  }
}
