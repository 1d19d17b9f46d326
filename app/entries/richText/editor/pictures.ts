import { fetchFile } from '@/core/links/files.ts'
import type { EditorView } from 'prosemirror-view'
import type { StoredPicture, TextFieldProps } from './field.ts'
import { schema } from './schema.ts'

const widest = 500

function attributesOf({ role, fileName, title, meta = {} }: StoredPicture): Record<string, string> {
  const { width, preview = '' } = meta
  return {
    ...(role === 'video' && { class: 'video' }),
    src: `/${(role === 'video' ? preview : fileName).replace(/^\//, '')}`,
    alt: title,
    ...(width && { width: String(Math.min(width, widest)) }),
  }
}

export const isPicture = (file: File) => file.type.startsWith('image/')
export const fitsIntoText = (file: File) => isPicture(file) || file.type.startsWith('video/')

/** The address of a video names the moment that it shows; that of a picture has no such end. */
const firstMoment = '#t=0.1'
export const isPendingVideo = (pending: string) => pending.endsWith(firstMoment)

/**
 * Pictures on their way to the server. They stand in the field at once, named by the address of their preview, and come
 * into the text when the server has given them an address of its own.
 */
export function pendingPictures(view: () => EditorView, save: () => TextFieldProps['savePictures']) {
  /** The picture may have moved by now, or be gone. */
  function settle(mark: string, saved?: StoredPicture) {
    const { state } = view()
    const change = state.tr.setMeta('addToHistory', false)
    state.doc.descendants((node, position) => {
      if (node.type !== schema.nodes.image) return
      const { pending, attributes } = node.attrs
      if ((pending || attributes.src) !== mark) return
      if (saved) change.setNodeMarkup(position, null, { pending: '', attributes: attributesOf(saved) })
      else change.delete(position, position + node.nodeSize)
    })
    if (change.docChanged) view().dispatch(change)
  }

  async function upload(pending: string, file: File) {
    const [saved] = (await save()?.([file]).catch(() => undefined)) ?? []
    if (!view().isDestroyed) settle(pending, saved)
    URL.revokeObjectURL(pending.replace(firstMoment, ''))
  }

  /** Takes a picture over, and gives back what its place in the text is to be marked with. */
  function take(file: File): string {
    const pending = URL.createObjectURL(file) + (isPicture(file) ? '' : firstMoment)
    // Not before it stands there.
    setTimeout(() => upload(pending, file))
    return pending
  }

  /** What lies with another entry shows by her own key, until this text has it, too. Tells whether it has. */
  async function copy(address: string, name: string): Promise<boolean> {
    const file = await fetchFile(address, name).catch(() => undefined)
    const [saved] = (file && (await save()?.([file]).catch(() => undefined))) ?? []
    if (!view().isDestroyed) settle(address, saved)
    return Boolean(file)
  }

  return {
    take,
    copy,
    insert(files: File[]) {
      const pictures = files.filter(fitsIntoText).map(file => schema.nodes.image!.create({ pending: take(file) }))
      const { from, to } = view().state.selection
      view().dispatch(view().state.tr.replaceWith(from, to, pictures).scrollIntoView())
    },
  }
}
