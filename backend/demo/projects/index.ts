import type { DemoProject } from '../demo-project'
import { clientShop } from './client-shop'
import { dataPlatform } from './data-platform'
import { homelab } from './homelab'
import { infra } from './infra'
import { knowledgeBase } from './knowledge-base'
import { mobileApp } from './mobile-app'
import { personal } from './personal'
import { security } from './security'
import { support } from './support'
import { webPlatform } from './web-platform'

// In the order of the sidebar. The first page of the first one opens at the end.
export const demoProjects: readonly DemoProject[] = [
  webPlatform,
  mobileApp,
  support,
  dataPlatform,
  infra,
  security,
  clientShop,
  personal,
  homelab,
  knowledgeBase,
]
