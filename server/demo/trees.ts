import { defaultLanguage } from '../../api/texts/catalogIDs.ts'
import type { Database } from '../core/data/database.ts'
import { addNode, type TreeName } from '../core/house/trees.ts'
import { textsOf } from '../core/texts.ts'
import { addRoot } from '../hotel/equip.ts'
import { plant, usualLists, type GroupsOfDuties, type UsualList } from '../hotel/usualLists.ts'
import type { House } from './houses.ts'
import { english, german } from './outlines.ts'

/** The words of the house's language. */
export const wordsOf = (house: House) => (house.language === defaultLanguage ? english : german)

/** The quorl's trees: categories, types and places, with every room by its number. */
export function plantTrees(db: Database, quorlID: number, house: House, groups: GroupsOfDuties, createTime: number) {
  const words = wordsOf(house)

  function grow(tree: TreeName, outline: string, { ofRoot, of }: Partial<UsualList> = {}): number {
    const ID = addRoot(db, { tree, quorlID, name: house.name, fields: ofRoot, createTime })
    plant(db, { tree, quorlID, ID, createTime }, outline, of)
    return ID
  }

  grow('handbookCats', words.handbook)
  for (const name of words.ideas) addNode(db, { tree: 'ideaCategories', quorlID, parentID: null, name, createTime })
  for (const list of usualLists(textsOf(house.language), groups)) {
    const { tree, outline } = list
    const isOfTemplates = tree.startsWith('template ')
    if (!house.rooms && !isOfTemplates && tree !== 'taskCategories') continue
    const parentID = grow(tree, outline, list)
    const fields = { onlyAdmins: true }
    if (isOfTemplates) addNode(db, { tree, quorlID, parentID, name: words.fromHeadOffice, fields, createTime })
  }
  if (!house.rooms) return

  const places = grow('locations', words.places)
  for (let floor = 1; floor <= house.rooms.floors; floor++) {
    const place = { tree: 'locations', quorlID, createTime } as const
    const parentID = addNode(db, { ...place, parentID: places, name: `${words.floor} ${floor}` })
    for (let room = 1; room <= house.rooms.perFloor; room++) {
      // No guest wants to sleep in room 13.
      if (room !== 13) addNode(db, { ...place, parentID, name: `${floor}${String(room).padStart(2, '0')}` })
    }
  }
}
