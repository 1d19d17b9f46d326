export interface Block<Item> {
  id: string
  items: Item[]
}

export interface Section<Item> {
  /** Key of the section, which stays the same if another section is inserted above. */
  id: string
  name: string
  blocks: Block<Item>[]
  count: number
}

/**
 * Number of rows that are mounted and unmounted together. The first block is rendered with the page, so it has about as
 * many rows as a phone shows.
 */
const blockSize = 8

/**
 * Groups consecutive items of the same section, and splits each group into blocks. The name of a section may occur
 * again further down.
 */
export function intoSections<Item>(items: Item[], sectionOf: (item: Item) => string): Section<Item>[] {
  const sections: Section<Item>[] = []
  for (const item of items) {
    const name = sectionOf(item)
    let section = sections.at(-1)
    if (section?.name !== name) {
      section = newSection(name, sections)
      sections.push(section)
    }
    addToSection(section, item)
  }
  return sections
}

function newSection<Item>(name: string, previousSections: Section<Item>[]): Section<Item> {
  // If the name occurs again, its sections are "Today/0" and "Today/1".
  const sameNameCount = previousSections.filter(section => section.name === name).length
  return { id: `${name}/${sameNameCount}`, name, blocks: [], count: 0 }
}

/** Adds an item to the last block of the section, or to a new one if that is full. */
function addToSection<Item>(section: Section<Item>, item: Item) {
  const { id, blocks } = section
  const lastBlock = blocks.at(-1)
  if (lastBlock && lastBlock.items.length < blockSize) lastBlock.items.push(item)
  else blocks.push({ id: `${id}/${blocks.length}`, items: [item] })
  section.count++
}
