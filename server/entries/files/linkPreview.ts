import type { AttachmentMeta } from '../../../api/entries/attachments.ts'
import { Parser } from 'htmlparser2'
import { fetchOutside } from '../../core/sending/outside.ts'
import { isTooDeep } from '../richText.ts'

export interface LinkPreview {
  title: string
  meta: Pick<AttachmentMeta, 'image' | 'description'>
}

/** What a page tells of itself. One that does not answer is known by its address. */
export async function linkPreview(link: string): Promise<LinkPreview> {
  const page = String(await fetchOutside(link, 500_000).catch(() => ''))
  const told: Record<string, string> = {}
  let inTitle = false
  const parser = new Parser({
    onopentag(name, { property, name: key = property, content }) {
      inTitle = name === 'title'
      if (name === 'meta' && key && content) told[key.toLowerCase()] ??= content.slice(0, 500)
    },
    ontext(text) {
      if (inTitle) told.title = (told.title ?? '') + text
    },
    onclosetag: () => (inTitle = false),
  })
  // Such a page would take seconds, in which nobody else gets an answer.
  if (!isTooDeep(page)) parser.end(page)

  const picture = told['og:image']
  const image = picture && URL.canParse(picture, link) ? new URL(picture, link) : undefined
  return {
    title: (told['og:title'] ?? told.title ?? new URL(link).hostname).trim().slice(0, 200),
    meta: {
      description: told['og:description'] ?? told.description ?? link,
      ...(image?.protocol === 'https:' && { image: image.href }),
    },
  }
}
