import { Schema, type DOMOutputSpec, type MarkSpec, type NodeSpec } from 'prosemirror-model'
import { tableNodes } from 'prosemirror-tables'

type Attributes = Record<string, string>

/**
 * Every element keeps its tag and attributes, so that the editor doesn't lose formatting for which it has no button.
 */
const tagAndAttributes = (element: HTMLElement) => ({
  tag: element.localName,
  attributes: Object.fromEntries([...element.attributes].map(({ name, value }) => [name, value])),
})

const attrs = (tag: string) => ({ tag: { default: tag }, attributes: { default: {} as Attributes } })
const write = ({ attrs }: { attrs: { tag?: string; attributes?: Attributes } }): DOMOutputSpec => [
  attrs.tag!,
  attrs.attributes!,
  0,
]

/**
 * Describes a kind of block in the editor. `tags` are the HTML elements that become such a block; new blocks are
 * written as the first one.
 */
const block = (tags: string, content: string, more: Partial<NodeSpec> = {}): NodeSpec => ({
  group: 'block',
  content,
  attrs: attrs(tags.split(',')[0]!),
  parseDOM: [{ tag: tags, getAttrs: tagAndAttributes }],
  toDOM: write,
  ...more,
})
const mark = (tags: string, more: Partial<MarkSpec> = {}): MarkSpec => ({
  attrs: attrs(tags.split(',')[0]!),
  parseDOM: [{ tag: tags, getAttrs: tagAndAttributes }],
  toDOM: write,
  ...more,
})

const cells = tableNodes({
  tableGroup: 'block',
  cellContent: 'block+',
  cellAttributes: {
    attributes: {
      default: {},
      // colspan and rowspan are handled by the table plugin.
      getFromDOM: element => {
        const { attributes } = tagAndAttributes(element)
        for (const name of ['colspan', 'rowspan']) delete attributes[name]
        return attributes
      },
      setDOMAttr: (value, attributes) => void Object.assign(attributes, value),
    },
  },
})

export const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    /**
     * `bare` text has no paragraph element of its own, for example in a table cell or list item, and is written that
     * way again.
     */
    paragraph: {
      group: 'block',
      content: 'inline*',
      attrs: { bare: { default: true }, attributes: { default: {} as Attributes } },
      parseDOM: [
        {
          tag: 'p',
          getAttrs(element) {
            const { attributes } = tagAndAttributes(element)
            // `bare` has no effect on a paragraph at the top level, until that becomes a list item.
            const isOnTop = !element.parentElement?.parentElement
            return { attributes, bare: isOnTop && !Object.keys(attributes).length }
          },
        },
      ],
      toDOM: ({ attrs }) => ['p', attrs.bare ? { 'data-bare': '' } : attrs.attributes, 0],
    },
    heading: block('h2,h1,h3,h4,h5,h6', 'inline*', { defining: true }),
    preformatted: block('pre', 'inline*', {
      whitespace: 'pre',
      code: true,
      parseDOM: [{ tag: 'pre', preserveWhitespace: 'full', getAttrs: tagAndAttributes }],
    }),
    quote: block('blockquote', 'block+', { defining: true }),
    container: block(
      'div,section,article,aside,center,header,footer,main,nav,address,figure,figcaption,details,summary,dl,dt,dd',
      'block+',
    ),
    bullet_list: block('ul', 'list_item+'),
    ordered_list: block('ol', 'list_item+'),
    list_item: block('li', 'block+', { group: undefined, defining: true }),
    table: block('table', 'table_row+', { tableRole: 'table', isolating: true }),
    table_row: block('tr', '(table_cell | table_header)*', { group: undefined, tableRole: 'row' }),
    table_cell: cells.table_cell,
    table_header: cells.table_header,
    horizontal_rule: block('hr', '', { toDOM: ({ attrs }) => ['hr', attrs.attributes] }),
    text: { group: 'inline' },
    hard_break: {
      group: 'inline',
      inline: true,
      selectable: false,
      linebreakReplacement: true,
      parseDOM: [{ tag: 'br' }],
      toDOM: () => ['br'],
    },
    /**
     * `pending` marks a picture that is still being uploaded. It is visible in the editor, but not part of the stored
     * text.
     */
    image: {
      group: 'inline',
      inline: true,
      draggable: true,
      attrs: { attributes: { default: {} as Attributes }, pending: { default: '' } },
      parseDOM: [
        { tag: 'img[data-pending^="blob:"]', getAttrs: element => ({ pending: element.dataset.pending }) },
        { tag: 'img[src]', getAttrs: element => ({ attributes: tagAndAttributes(element).attributes }) },
      ],
      toDOM: ({ attrs }) => ['img', attrs.pending ? { 'data-pending': attrs.pending } : attrs.attributes],
    },
  },
  // The order matters: earlier marks become the outer HTML elements.
  marks: {
    link: mark('a[href]', { inclusive: false, attrs: attrs('a') }),
    strong: mark('strong,b'),
    em: mark('em,i'),
    underline: mark('u,ins'),
    other: mark('span,font,a,small,big,sub,sup,mark,code,s,strike,del,abbr,cite,q,tt,kbd,samp,var,time,label', {
      excludes: '',
    }),
  },
})
