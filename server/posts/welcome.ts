import { areas } from '../../api/org/entryTypes.ts'
import type { Database } from '../core/data/database.ts'
import { quorlsWithArea } from '../core/org/rights.ts'
import { escapeHtml } from '../core/requests/pages.ts'
import { textsFor } from '../core/texts.ts'
import { secondsPerDay, unixNow } from '../core/time/time.ts'
import { copyFiles } from '../entries/files/attachments.ts'
import { markEntryRead } from '../entries/readers.ts'
import { welcomeTemplate } from '../entries/templates/welcome.ts'
import type { Newcomer } from '../account/profile/welcome.ts'
import { postEntry } from './postKind.ts'
import { optionsOf, postRow, type PostRow } from './rows.ts'
import { recordPostActivity } from './notify.ts'

/** Returns the content of the hotel's welcome template, which is stored as a hidden handover. */
function welcomeContent(db: Database, quorlID: number): (PostRow & { templateID: number }) | undefined {
  const template = welcomeTemplate(db, quorlID)
  if (!template) return undefined
  const content = postRow(db, template.entryID)
  return content && { ...content, templateID: template.ID }
}

/** Returns the values for the placeholders in the welcome template, such as the user's name. */
function placeholderValues(db: Database, userID: number): Record<string, string> {
  const { givenName, surName, pronoun } = db.get<Record<'givenName' | 'surName' | 'pronoun', string>>(
    "SELECT givenName, surName, coalesce(nullif(chosenGender, ''), gender) AS pronoun FROM users WHERE ID = ?",
    userID,
  )!
  const { t } = textsFor(db, userID)
  let formOfAddress = ''
  if (pronoun === 'female') formOfAddress = t('Mrs.', 'user')
  if (pronoun === 'male') formOfAddress = t('Mr.', 'user')
  return { '[Mr./Mrs.]': formOfAddress, '[first_name]': givenName, '[last_name]': surName }
}

function fillPlaceholders(text: string, values: Record<string, string>): string {
  let filledText = text
  for (const [placeholder, value] of Object.entries(values)) {
    // A function as the second argument keeps "$" in names from being interpreted.
    filledText = filledText.replaceAll(placeholder, () => value)
  }
  return filledText
}

/**
 * Sends a new user the hotel's welcome handover, in the name of the administrator who created their account. Call this
 * inside a transaction.
 */
export function sendWelcome(db: Database, { userID, quorlID, adminID }: Newcomer) {
  const content = welcomeContent(db, quorlID)
  if (!content) return
  const mayReadHandovers = quorlsWithArea(db, userID, [quorlID], areas.handover.lock).length > 0
  if (!mayReadHandovers) return

  const { ID: contentID, title, text, ...fields } = content
  const { deactivate, deactivateTime = 0 } = optionsOf(content)
  const values = placeholderValues(db, userID)
  const valuesAsHtml = Object.fromEntries(Object.entries(values).map(([name, value]) => [name, escapeHtml(value)]))
  const now = unixNow()
  const ID = db.insert('posts', {
    ...fields,
    title: fillPlaceholders(title, values),
    text: fillPlaceholders(text, valuesAsHtml),
    isTemplate: 0,
    createrID: adminID,
    createTime: now,
    lastAction: now,
    isTold: 1,
    endTime: deactivate === 'time' ? now + Math.round(deactivateTime * secondsPerDay) : null,
  })
  db.run('INSERT INTO postRecipients (postID, userID) VALUES (?, ?)', ID, userID)
  const post = postRow(db, ID)!
  const entry = postEntry(db, post)
  copyFiles(db, { kind: 'handover', ID: contentID, dayID: 0 }, '', entry, '')
  markEntryRead(db, entry, adminID)
  recordPostActivity(db, post, adminID, 'create')
}
