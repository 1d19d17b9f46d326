import { escapeHtml } from '../../core/requests/pages.ts'
import type { Mail } from '../../core/sending/mail.ts'
import type { Texts } from '../../core/texts.ts'

export interface Item {
  title: string
  text?: string
  link: string
  /** URL of a picture that can be loaded without signing in. */
  picture?: string
}

export interface MailPart {
  heading?: string
  items: Item[]
}

export interface MailContent {
  to: string
  subject: string
  /** Sections of the email. Each has a heading if there are several. */
  parts: MailPart[]
  /** The hotel's colour, such as "0b6b62". */
  color: string
  /** URL of the page on which users choose which emails they get. */
  settings: string
  /** Whether the user wants emails without HTML. */
  isPlain: boolean
}

/** Returns an email with a short list of what is new. Each item links to the app. */
export function composeMail(content: MailContent, { t }: Texts): Mail {
  const { to, subject } = content
  const footer = t('Change how and when you get these e-mails', 'user')
  const text = formatText(content, footer)
  if (content.isPlain) return { to, subject, text }
  return { to, subject, text, html: formatHtml(content, footer) }
}

function formatText({ parts, settings }: MailContent, footer: string): string {
  const paragraphs: string[] = []
  for (const { heading, items } of parts) {
    if (heading) paragraphs.push(heading)
    for (const { title, text, link } of items) paragraphs.push([title, text, link].filter(Boolean).join('\n'))
  }
  paragraphs.push(`${footer}:\n${settings}`)
  return paragraphs.join('\n\n')
}

const formatHtml = ({ parts, settings, color }: MailContent, footer: string) => `
    <div style="font-family:sans-serif;font-size:16px;line-height:1.4;max-width:560px;border-top:6px solid #${color}">
      ${parts.map(part => formatPart(part, color)).join('')}
      <p style="font-size:13px">${formatLink(settings, footer, color)}</p>
    </div>`

function formatPart({ heading, items }: MailPart, color: string): string {
  const title = heading ? `<h2 style="font-size:18px;margin:20px 0 0">${escapeHtml(heading)}</h2>` : ''
  const rows = items.map(item => formatItem(item, color)).join('')
  return `${title}
            <table role="presentation" cellspacing="0" cellpadding="0">${rows}</table>`
}

function formatItem({ title, text, link, picture }: Item, color: string): string {
  const image = picture
    ? `<img src="${escapeHtml(picture)}" width="32" height="32" alt="" style="border-radius:16px">`
    : ''
  const details = text ? `<br>${escapeHtml(text)}` : ''
  return `
  <tr>
    <td width="44" valign="top" style="padding:10px 0">${image}</td>
    <td valign="top" style="padding:10px 0">
      <strong>${formatLink(link, title, color)}</strong>${details}
    </td>
  </tr>`
}

const formatLink = (address: string, text: string, color: string) =>
  `<a href="${escapeHtml(address)}" style="color:#${color}">${escapeHtml(text)}</a>`
