export interface Block<Item> {
  id: string
  items: Item[]
}

export interface Section<Item> {
  /** Stays when another one comes in above. */
  id: string
  name: string
  blocks: Block<Item>[]
  count: number
}

/** Rows are drawn and put away by the block. The first one is drawn with the screen: about what a phone shows. */
const blockSize = 8

/** Runs of the same section, each cut into blocks. A section's name may come again further down. */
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
