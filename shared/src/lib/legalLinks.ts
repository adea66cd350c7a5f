import { siteUrl } from '@shared/api/config'
import { t } from '@shared/i18n'

/** Who runs the service. */
export const OPERATOR = {
  get name() {
    return t('Соколов Пётр Андреевич')
  },
  taxNumber: '000000000000',
  email: 'help@zelvora.example',
}

const link = (path: string, label: () => string) => ({
  get label() {
    return label()
  },
  get href() {
    return siteUrl(path)
  },
})

/** Documents on the service's website: the application has no pages for them. */
export const LEGAL_LINKS = [
  link('/terms', () => t('Оферта')),
  link('/privacy', () => t('Политика конфиденциальности')),
]
