import { fetchFile } from '@/core/links/files.ts'
import type { EditorView } from 'prosemirror-view'
import type { StoredPicture, TextFieldProps } from './field.ts'
import { schema } from './schema.ts'

const maxWidth = 500

/** Returns the attributes of the `<img>` element for a picture, or for the preview of a video. */
function attributesOf({ role, fileName, title, meta = {} }: StoredPicture): Record<string, string> {
  const { width, preview = '' } = meta
  const attributes: Record<string, string> = {}
  const isVideo = role === 'video'
  if (isVideo) attributes.class = 'video'
  const path = isVideo ? preview : fileName
  attributes.src = `/${path.replace(/^\//, '')}`
  attributes.alt = title
  if (width) attributes.width = String(Math.min(width, maxWidth))
  return attributes
}

export const isPicture = (file: File) => file.type.startsWith('image/')
export const fitsIntoText = (file: File) => isPicture(file) || file.type.startsWith('video/')

/**
 * Selects the frame that the preview of a video shows. Also distinguishes videos from pictures, whose previews don't
 * end with it.
 */
const videoPreviewSuffix = '#t=0.1'
export const isPendingVideo = (pending: string) => pending.endsWith(videoPreviewSuffix)

/**
 * Pictures that are being uploaded. The editor shows a preview of them, and they become part of the text once the
 * server has returned their address.
 */
export function pendingPictures(view: () => EditorView, save: () => TextFieldProps['savePictures']) {
  /**
   * Replaces the placeholder of a picture that was being uploaded. The user may have moved or deleted it in the
   * meantime.
   */
  function replacePending(marker: string, savedPicture?: StoredPicture) {
    const { state } = view()
    const change = state.tr.setMeta('addToHistory', false)
    state.doc.descendants((node, position) => {
      if (node.type !== schema.nodes.image) return
      const { pending, attributes } = node.attrs
      // Pictures copied from another entry have no marker, but their address.
      const isPlaceholder = (pending || attributes.src) === marker
      if (!isPlaceholder) return
      if (savedPicture) change.setNodeMarkup(position, null, { pending: '', attributes: attributesOf(savedPicture) })
      else change.delete(position, position + node.nodeSize)
    })
    if (change.docChanged) view().dispatch(change)
  }

  /** Uploads a picture. Returns undefined if that fails. */
  async function savePicture(file: File): Promise<StoredPicture | undefined> {
    const savedPictures = await save()?.([file]).catch(() => undefined)
    return savedPictures?.[0]
  }

  async function upload(pending: string, file: File) {
    const savedPicture = await savePicture(file)
    if (!view().isDestroyed) replacePending(pending, savedPicture)
    URL.revokeObjectURL(pending.replace(videoPreviewSuffix, ''))
  }

  /** Starts uploading a picture. Returns the marker for its position in the text. */
  function startUpload(file: File): string {
    const pending = URL.createObjectURL(file) + (isPicture(file) ? '' : videoPreviewSuffix)
    // Start the upload only after the caller has inserted the picture into the text.
    setTimeout(() => upload(pending, file))
    return pending
  }

  /**
   * Replaces a picture from another entry with a copy of the file. Until that is done, it is shown with the user's own
   * access token. Returns false if the file couldn't be loaded.
   */
  async function copy(address: string, name: string): Promise<boolean> {
    const file = await fetchFile(address, name).catch(() => undefined)
    const savedPicture = file && (await savePicture(file))
    if (!view().isDestroyed) replacePending(address, savedPicture)
    return Boolean(file)
  }

  return {
    startUpload,
    copy,
    insert(files: File[]) {
      const pictures = files
        .filter(fitsIntoText)
        .map(file => schema.nodes.image!.create({ pending: startUpload(file) }))
      const { from, to } = view().state.selection
      view().dispatch(view().state.tr.replaceWith(from, to, pictures).scrollIntoView())
    },
  }
}
