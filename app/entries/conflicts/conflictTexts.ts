/*
 * Builds the translated wording for an edit conflict, which either speaks of the user's own other
 * device or names the people who made the change.
 */
import { lang } from '@/i18n/lang.ts'
import type { EditConflict } from '@api/entries/templates.ts'

type Conflict = Partial<Pick<EditConflict, 'changedBy' | 'isOwn'>>

/**
 * A missing `changedBy` counts as an empty list.
 */
export const namesIn = ({ changedBy = [] }: Conflict) => lang.list(changedBy)

export const headlineOf = (conflict: Conflict) =>
  conflict.isOwn
    ? lang.t('You, on another device', 'templates')
    : lang.t('%name also changed this', 'templates', { '%name': namesIn(conflict) })

export const takeText = (conflict: Conflict) =>
  conflict.isOwn
    ? lang.t('Use the other version', 'templates')
    : lang.t('Use %name’s', 'templates', { '%name': namesIn(conflict) })
