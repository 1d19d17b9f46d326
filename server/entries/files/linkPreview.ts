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
  // Parsing a page with so many nested elements would block the event loop for seconds.
  const metaTags = isTooDeep(page) ? {} : readMetaTags(page)
  const title = metaTags['og:title'] ?? metaTags.title ?? new URL(link).hostname
  const description = metaTags['og:description'] ?? metaTags.description ?? link
  const picture = metaTags['og:image']
  const image = picture && URL.canParse(picture, link) ? new URL(picture, link) : undefined
  // Browsers don't load unencrypted pictures into the app.
  const isEncrypted = image?.protocol === 'https:'
  return {
    title: title.trim().slice(0, 200),
    meta: isEncrypted ? { description, image: image.href } : { description },
  }
}

/** Returns the `<meta>` tags of a page by their lower-case names. `title` can also be the content of `<title>`. */
function readMetaTags(page: string): Record<string, string> {
  const metaTags: Record<string, string> = {}
  let isInTitle = false
  const parser = new Parser({
    onopentag(tagName, { name, property, content }) {
      isInTitle = tagName === 'title'
      const key = name ?? property
      if (tagName === 'meta' && key && content) metaTags[key.toLowerCase()] ??= content.slice(0, 500)
    },
    ontext(text) {
      if (isInTitle) metaTags.title = (metaTags.title ?? '') + text
    },
    onclosetag() {
      isInTitle = false
    },
  })
  parser.end(page)
  return metaTags
}
