import { createHash } from 'node:crypto'
import { defaultTrees } from '../../api/org/defaultTrees.ts'
import type { Database } from '../core/data/database.ts'
import type { DepartmentKey } from '../core/org/departmentRights.ts'
import { addNode, type TreeName, type TreeNode } from '../core/org/trees.ts'
import { textsOf, type Texts } from '../core/texts.ts'
import { unixNow } from '../core/time/time.ts'

/** IDs of the groups that are responsible for each duty, such as "technics" or "frontOffice". */
export type GroupsByDuty = Partial<Record<DepartmentKey, number[]>>

interface Recipients {
  defaultRecipients?: { user: number[]; group: number[] }
}

export interface DefaultList {
  tree: TreeName
  outline: string
  /** Fields of the root of the tree, which apply to the whole list. */
  rootFields?: Recipients & { config?: { recipientEdit: 1 } }
  /** Returns the fields of a single type or category. */
  fieldsOfType?: (name: string) => object
}

/** The department that receives new entries of a tree, unless their type has other recipients. */
const dutyOf: Partial<Record<TreeName, DepartmentKey>> = {
  repairTypes: 'technics',
  guestTypes: 'frontOffice',
  tmToolType_lostAndFound: 'frontOffice',
}

/**
 * Lists whose recipients can edit the entries, since they know more than the author: that an external company is
 * needed, or in which safe the item is kept.
 */
const editableByRecipients = new Set<TreeName>(['repairTypes', 'tmToolType_lostAndFound'])

function recipientsFor(groups: GroupsByDuty, duty?: DepartmentKey): Recipients['defaultRecipients'] {
  const group = duty && groups[duty]
  return group && { user: [], group }
}

/** The default types and categories, with the recipients of their entries. */
export function defaultLists({ t }: Texts, groups: GroupsByDuty): DefaultList[] {
  const translate = (name: string) => t(name, 'lists')
  const defaultCategory = translate('General')
  const guestDuties: Record<string, DepartmentKey> = {
    [translate('Room')]: 'rooms',
    [translate('Food and drink')]: 'food',
    [translate('Temperature')]: 'technics',
  }
  // Fields that are undefined aren't stored.
  const typeFields: Partial<Record<TreeName, DefaultList['fieldsOfType']>> = {
    taskCategories: name => ({ isDefault: name === defaultCategory ? true : undefined }),
    guestTypes: name => ({ defaultRecipients: recipientsFor(groups, guestDuties[name]) }),
  }
  return (Object.keys(defaultTrees) as (keyof typeof defaultTrees)[]).map(tree => ({
    tree,
    // Each line of the outline is an indented name.
    outline: defaultTrees[tree].replace(/\S.*/g, translate),
    rootFields: {
      config: editableByRecipients.has(tree) ? { recipientEdit: 1 } : undefined,
      defaultRecipients: recipientsFor(groups, dutyOf[tree]),
    },
    fieldsOfType: typeFields[tree],
  }))
}

/**
 * Adds tree nodes from an indented text with one name per line, below an existing node. `fieldsOfType` returns the
 * fields of a new node.
 */
export function addOutline(
  db: Database,
  { ID: rootID, ...nodeFields }: Pick<TreeNode, 'ID' | 'quorlID' | 'createTime'> & { tree: TreeName },
  outline: string,
  fieldsOfType: DefaultList['fieldsOfType'] = () => ({}),
) {
  /** The path to the previous node. The parent of a new node is the last one with less indentation. */
  const ancestors = [{ indent: -1, ID: rootID }]
  for (const line of outline.split('\n').filter(Boolean)) {
    const name = line.trim()
    const indent = line.indexOf(name)
    while (ancestors.at(-1)!.indent >= indent) ancestors.pop()
    const parentID = ancestors.at(-1)!.ID
    const ID = addNode(db, { ...nodeFields, parentID, name, fields: fieldsOfType(name) })
    ancestors.push({ indent, ID })
  }
}

/** The language and groups that a hotel's lists were created for, and a hash of each list at that time. */
interface CreatedLists {
  by: string
  states: Record<string, string>
}

/** Returns a hash that changes when users edit a list. */
function hashOfList(db: Database, tree: TreeName, quorlID: number): string {
  const nodes = db.all(
    `SELECT parentID, fields, iif(parentID IS NULL, '', name) AS name
     FROM treeNodes WHERE tree = ? AND quorlID = ? ORDER BY ID`,
    tree,
    quorlID,
  )
  return createHash('sha256').update(JSON.stringify(nodes)).digest('hex')
}

const isInUse = (db: Database, quorlID: number) =>
  Boolean(
    db.get(
      `SELECT 1 WHERE EXISTS (SELECT 1 FROM tasks WHERE quorlID = ?1) OR EXISTS (SELECT 1 FROM assets WHERE quorlID = ?1)
         OR EXISTS (SELECT 1 FROM templates WHERE quorlID = ?1)`,
      quorlID,
    ),
  )

/**
 * Adds the default lists to a hotel with rooms: once, and only where a list is still empty. Until the hotel is in use,
 * lists that nobody has changed are replaced when its language or groups change, since many users try the example
 * before they write their own hotel file.
 */
export function addDefaultLists(db: Database, quorlID: number, groups: GroupsByDuty) {
  const quorl = db.get<{ language: string; listsGiven: string | null }>(
    `SELECT language, listsGiven FROM quorls
     WHERE ID = ? AND EXISTS (SELECT 1 FROM workUnits WHERE quorlID = quorls.ID AND type = 'location')`,
    quorlID,
  )
  if (!quorl) return
  const texts = textsOf(quorl.language)
  const previous: CreatedLists | null = JSON.parse(quorl.listsGiven ?? 'null')
  const by = JSON.stringify([quorl.language, groups])
  const isUpToDate = previous?.by === by
  if (previous && (isUpToDate || !Object.keys(groups).length || isInUse(db, quorlID))) return

  const states: CreatedLists['states'] = {}
  for (const { tree } of defaultLists(texts, groups)) {
    const root = findReplaceableList(db, tree, quorlID, previous)
    if (!root) continue
    const { defaultRecipients, ...fields } = JSON.parse(root.fields)
    // Recipients that users have set for the whole list apply to its new types, too. Such a list is never replaced
    // later, so its hash isn't stored.
    const hasRecipients = !previous && defaultRecipients
    const lists = defaultLists(texts, hasRecipients ? {} : groups)
    const { outline, rootFields, fieldsOfType } = lists.find(list => list.tree === tree)!
    db.run('DELETE FROM treeNodes WHERE tree = ? AND quorlID = ? AND parentID IS NOT NULL', tree, quorlID)
    if (!hasRecipients) db.update('treeNodes', root.ID, { fields: JSON.stringify({ ...rootFields, ...fields }) })
    addOutline(db, { tree, quorlID, createTime: unixNow(), ID: root.ID }, outline, fieldsOfType)
    if (!hasRecipients) states[tree] = hashOfList(db, tree, quorlID)
  }
  db.update('quorls', quorlID, { listsGiven: JSON.stringify({ by, states }) })
}

/** Returns the root of a list that is still empty, or that nobody has changed since it was created. */
function findReplaceableList(
  db: Database,
  tree: TreeName,
  quorlID: number,
  previous: CreatedLists | null,
): TreeNode | undefined {
  const [root, ...types] = db.all<TreeNode>(
    'SELECT * FROM treeNodes WHERE tree = ? AND quorlID = ? ORDER BY parentID IS NOT NULL',
    tree,
    quorlID,
  )
  if (!root) return undefined
  const isReplaceable = previous ? previous.states[tree] === hashOfList(db, tree, quorlID) : !types.length
  return isReplaceable ? root : undefined
}

/**
 * Replaces groups that are no longer in the hotel file. If this concerns all recipients of a type, the groups with the
 * respective duty become its recipients. Previous groups stay recipients, too, as long as they have members.
 */
export function updateRecipients(db: Database, quorlID: number, groups: GroupsByDuty) {
  const created = db.get<{ by: string | null }>("SELECT listsGiven ->> '$.by' AS by FROM quorls WHERE ID = ?", quorlID)
  if (!created?.by || !Object.keys(groups).length) return
  // Lists keep the language in which they were created.
  const [language] = JSON.parse(created.by)
  for (const { tree, rootFields, fieldsOfType } of defaultLists(textsOf(language), groups)) {
    const orphanedTypes = db.all<Pick<TreeNode, 'ID' | 'parentID' | 'name'> & { former: string }>(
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
    for (const { ID, parentID, name, former } of orphanedTypes) {
      const previousGroups: number[] = JSON.parse(former)
      const defaults: Recipients | undefined = parentID === null ? rootFields : fieldsOfType?.(name)
      const newGroups = defaults?.defaultRecipients?.group ?? []
      const group = [...previousGroups, ...newGroups]
      // Only the root needs recipients: other types inherit them.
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
