import { DeviceCodes } from './auth/DeviceCodes'
import { OneTimeCodes } from './auth/OneTimeCodes'
import { Tokens } from './auth/Tokens'
import { Clock } from './clock'
import type { Feedback } from './feedback/feedbackEndpoints'
import { TelegramLinks } from './identity/TelegramLinks'
import { People } from './people'
import type { ServiceScenario } from './scenario'
import { Market } from './vacancies/Market'

/** The service's state, shared by all endpoints. It lasts as long as the process. */
export class Service {
  readonly clock = new Clock()
  readonly people: People
  readonly tokens: Tokens
  readonly deviceCodes = new DeviceCodes(this.clock)
  readonly signInCodes = new OneTimeCodes(this.clock)
  readonly telegramLinks = new TelegramLinks(this.clock)
  readonly market = new Market(this.clock)
  /** Messages from users to the team, the oldest first. */
  readonly feedback: Feedback[] = []
  /** The oldest supported version of the application, and where to download a newer one. */
  readonly release = { min_version: '1.0.0', download_url: 'https://zelvora.example/desktop' }

  constructor(scenario: ServiceScenario, tokenKey: Buffer) {
    this.people = new People(scenario.people, this.clock)
    this.tokens = new Tokens(tokenKey, this.clock)
  }
}
