import type { AttachmentMeta } from '../../../api/entries/attachments.ts'
import { Parser } from 'htmlparser2'
import { fetchPublicUrl } from '../../core/sending/outboundHttp.ts'
import { isTooDeep } from '../richText.ts'

export interface LinkPreview {
  title: string
  meta: Pick<AttachmentMeta, 'image' | 'description'>
}

/** Returns the title, description and picture of a web page. If it doesn't respond, its address is used. */
export async function linkPreview(link: string): Promise<LinkPreview> {
  const page = String(await fetchPublicUrl(link, 500_000).catch(() => ''))
  const metaTags: Record<string, string> = {}
  let inTitle = false
  const parser = new Parser({
    onopentag(name, { property, name: key = property, content }) {
      inTitle = name === 'title'
      if (name === 'meta' && key && content) metaTags[key.toLowerCase()] ??= content.slice(0, 500)
    },
    ontext(text) {
      if (inTitle) metaTags.title = (metaTags.title ?? '') + text
    },
    onclosetag: () => (inTitle = false),
  })
  // Parsing a page with so many nested elements would block the event loop for seconds.
  if (!isTooDeep(page)) parser.end(page)

  const picture = metaTags['og:image']
  const image = picture && URL.canParse(picture, link) ? new URL(picture, link) : undefined
  return {
    title: (metaTags['og:title'] ?? metaTags.title ?? new URL(link).hostname).trim().slice(0, 200),
    meta: {
      description: metaTags['og:description'] ?? metaTags.description ?? link,
      ...(image?.protocol === 'https:' && { image: image.href }),
    },
  }
}
