import { languages } from '../core/languages.ts'
import type { Database } from '../core/database.ts'

/**
 * What people do with entries, as their colleagues read it behind the names; {hat} also stands for "haben".
 * The app leads to a new comment where the word holds "comment" or "mention".
 */
export const actions = {
  create: { en: 'published it', de: '{hat} es veröffentlicht' },
  edit: { en: 'changed it', de: '{hat} es geändert' },
  comment: { en: 'wrote a comment', de: '{hat} einen Kommentar geschrieben' },
  mention: { en: 'mentioned you', de: '{hat} Sie erwähnt' },
  remind: { en: 'reminded you of it', de: '{hat} Sie daran erinnert' },
  add: { en: 'created it', de: '{hat} es erstellt' },
  assign: { en: 'gave you this to do', de: '{hat} Ihnen das aufgetragen' },
  accept: { en: 'accepted it', de: '{hat} es angenommen' },
  process: { en: 'is working on it', de: 'arbeitet daran' },
  do: { en: 'did it', de: '{hat} es erledigt' },
  finish: { en: 'confirmed the result', de: '{hat} das Ergebnis bestätigt' },
  regress: { en: 'asked for another result', de: '{hat} um ein anderes Ergebnis gebeten' },
  reopen: { en: 'opened it again', de: '{hat} es wieder geöffnet' },
  cancel: { en: 'gave it back', de: '{hat} es zurückgegeben' },
  dispatch: { en: 'handed it out', de: '{hat} es verteilt' },
  park: { en: 'put it on hold', de: '{hat} es zurückgestellt' },
  unpark: { en: 'takes it up again', de: 'nimmt es wieder auf' },
  deadline: { en: 'needs it soon', de: 'braucht es bald' },
  escalation: { en: 'is still waiting for it', de: 'wartet noch darauf' },
  reminder: { en: 'wanted to be reminded', de: 'wollte erinnert werden' },
}

export type Action = keyof typeof actions
export type Language = 'en' | 'de'

/** The language in which the server writes to this person. */
export function languageOf(db: Database, userID: number): Language {
  const { language } = db.get<{ language: string }>(
    `SELECT coalesce(users.language, quorls.language) AS language
     FROM users JOIN quorls ON quorls.ID = homequorlID WHERE users.ID = ?`,
    userID,
  )!
  return language === languages.german.ID ? 'de' : 'en'
}

export const phrase = (action: Action, language: Language, people = 1): string =>
  actions[action][language].replace('{hat}', people > 1 ? 'haben' : 'hat')
