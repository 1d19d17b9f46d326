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
      const id = `${name}/${sections.filter(one => one.name === name).length}`
      sections.push((section = { id, name, blocks: [], count: 0 }))
    }
    let block = section.blocks.at(-1)
    if (!block || block.items.length === blockSize) {
      block = { id: `${section.id}/${section.blocks.length}`, items: [] }
      section.blocks.push(block)
    }
    block.items.push(item)
    section.count++
  }
  return sections
}
