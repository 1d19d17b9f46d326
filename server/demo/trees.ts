import type { TemplateKind } from '../../api/trees.ts'
import type { Database } from '../core/data/database.ts'
import { addNode, type TreeName } from '../core/house/trees.ts'
import { defaultLanguage } from '../../api/catalogIDs.ts'
import type { Duty } from '../core/house/duties.ts'
import type { House } from './houses.ts'
import { english, german } from './outlines.ts'

/** The words of the house's language. */
export const wordsOf = (house: House) => (house.language === defaultLanguage ? english : german)

/** The quorl's trees: categories, types and places, with every room by its number. */
export function plantTrees(
  db: Database,
  quorlID: number,
  house: House,
  groups: Partial<Record<Duty, number>>,
  createTime: number,
) {
  const words = wordsOf(house)

  function plant(
    tree: TreeName,
    outline: string,
    { ofRoot = {}, of = () => ({}) }: { ofRoot?: object; of?: (name: string) => object } = {},
  ): number {
    const root = addNode(db, { tree, quorlID, parentID: null, name: house.name, fields: ofRoot, createTime })
    const way = [{ indent: -1, ID: root }]
    for (const line of outline.split('\n').filter(Boolean)) {
      const name = line.trim()
      const indent = line.indexOf(name)
      while (way.at(-1)!.indent >= indent) way.pop()
      const ID = addNode(db, { tree, quorlID, parentID: way.at(-1)!.ID, name, fields: of(name), createTime })
      way.push({ indent, ID })
    }
    return root
  }

  plant('taskCategories', words.task, { of: name => (name === words.usualTask ? { isDefault: true } : {}) })
  plant('handbookCats', words.handbook)
  for (const name of words.ideas) addNode(db, { tree: 'ideaCategories', quorlID, parentID: null, name, createTime })
  for (const [kind, outline] of Object.entries(words.templates)) {
    const tree = `template ${kind as TemplateKind}` as const
    const root = plant(tree, outline)
    const fields = { onlyAdmins: true }
    addNode(db, { tree, quorlID, parentID: root, name: words.fromHeadOffice, fields, createTime })
  }
  if (!house.rooms) return
  plant('assetTypes', '')

  const goTo = (duty?: Duty) => (duty ? { defaultRecipients: { user: [], group: [groups[duty]] } } : {})
  // Whoever reports these in a hurry isn't asked who may see them.
  const toldToAll = { isPublic: '1' }
  plant('repairTypes', words.repair, { ofRoot: { ...goTo('technics'), ...toldToAll } })
  plant('guestTypes', words.guest, {
    ofRoot: { ...goTo('frontOffice'), ...toldToAll },
    of: name => goTo(words.guestDuties[name]),
  })
  for (const { categoryTreeKey } of house.tmTools) {
    if (categoryTreeKey) plant(`tmToolType_${categoryTreeKey}`, words.lostAndFound, { ofRoot: goTo('frontOffice') })
  }
  const places = plant('locations', words.places)
  for (let floor = 1; floor <= house.rooms.floors; floor++) {
    const place = { tree: 'locations', quorlID, createTime } as const
    const parentID = addNode(db, { ...place, parentID: places, name: `${words.floor} ${floor}` })
    for (let room = 1; room <= house.rooms.perFloor; room++) {
      // No guest wants to sleep in room 13.
      if (room !== 13) addNode(db, { ...place, parentID, name: `${floor}${String(room).padStart(2, '0')}` })
    }
  }
}
