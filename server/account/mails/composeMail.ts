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

export interface MailContent {
  to: string
  subject: string
  /** Sections of the email. Each has a heading if there are several. */
  parts: { heading?: string; items: Item[] }[]
  /** The hotel's colour, such as "0b6b62". */
  color: string
  settings: string
}

const link = (address: string, text: string, color: string) =>
  `<a href="${escapeHtml(address)}" style="color:#${color}">${escapeHtml(text)}</a>`

const row = ({ title, text, link: address, picture }: Item, color: string) => `
  <tr>
    <td width="44" valign="top" style="padding:10px 0">${
      picture ? `<img src="${escapeHtml(picture)}" width="32" height="32" alt="" style="border-radius:16px">` : ''
    }</td>
    <td valign="top" style="padding:10px 0">
      <strong>${link(address, title, color)}</strong>${text ? `<br>${escapeHtml(text)}` : ''}
    </td>
  </tr>`

/** Returns an email with a short list of what is new. Each item links to the app. */
export function composeMail(
  { to, subject, parts, color, settings }: MailContent,
  { t }: Texts,
  isPlain: boolean,
): Mail {
  const footer = t('How and when you get these e-mails', 'user')
  const text = [
    ...parts.flatMap(({ heading, items }) => [
      ...(heading ? [heading] : []),
      ...items.map(item => [item.title, item.text, item.link].filter(Boolean).join('\n')),
    ]),
    `${footer}:\n${settings}`,
  ].join('\n\n')
  if (isPlain) return { to, subject, text }
  const html = `
    <div style="font-family:sans-serif;font-size:16px;line-height:1.4;max-width:560px;border-top:6px solid #${color}">
      ${parts
        .map(
          ({ heading, items }) =>
            `${heading ? `<h2 style="font-size:18px;margin:20px 0 0">${escapeHtml(heading)}</h2>` : ''}
            <table role="presentation" cellspacing="0" cellpadding="0">${items.map(item => row(item, color)).join('')}</table>`,
        )
        .join('')}
      <p style="font-size:13px">${link(settings, footer, color)}</p>
    </div>`
  return { to, subject, text, html }
}
