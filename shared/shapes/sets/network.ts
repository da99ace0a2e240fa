/*
 * Holds the network shapes as data: a base, the lines over it, and the names and words by which
 * each is found. Most lines are written out point by point in canvas units from the top left
 * corner, so they are tied to the base size beside them. The waves of the access point are sampled
 * from arcs, and the outline of the internet shape is computed from its width and height. That
 * shape and the laptop hide their base and show only their lines.
 */
import { cloudDeco, polygon, polyline } from '../decorations'
import { arc } from '../geometry'
import type { ShapeSetSpec } from '../shape-spec'

/**
 * Lines may leave the base. The workstation's stand goes from 110, the lower edge, down to 128, so
 * the shape is 128 high when it is centred on placing. The access point's arcs are centred on [60,
 * 56], the middle of its lower edge; their angles pass 270, which is up because y grows downwards,
 * and the outer radius of 46 reaches to about y 10, still inside the base. In the firewall the
 * upright joints stand at 80 in the outer rows and at 40 and 120 in the middle one, as in
 * brickwork.
 */
export const NETWORK_SET: ShapeSetSpec = {
  id: 'network',
  title: { ru: 'Сеть', en: 'Network' },
  items: [
    {
      id: 'net.server',
      ru: 'Сервер',
      en: 'Server',
      ruSyn: ['хост', 'машина', 'стойка'],
      enSyn: ['host', 'machine', 'rack'],
      base: { type: 'rectangle', w: 120, h: 150 },
      deco: [
        polyline([0, 40], [120, 40]),
        polyline([0, 80], [120, 80]),
        polyline([0, 120], [120, 120]),
      ],
    },
    {
      id: 'net.workstation',
      ru: 'Рабочая станция',
      en: 'Workstation',
      ruSyn: ['пк', 'компьютер', 'монитор'],
      enSyn: ['pc', 'desktop', 'monitor'],
      base: { type: 'rectangle', w: 160, h: 110 },
      deco: [polyline([64, 110], [64, 128], [40, 128], [120, 128], [96, 128], [96, 110])],
    },
    {
      id: 'net.laptop',
      ru: 'Ноутбук',
      en: 'Laptop',
      ruSyn: ['лэптоп', 'портативный компьютер'],
      enSyn: ['notebook', 'macbook'],
      base: { type: 'rectangle', w: 200, h: 130, hidden: true },
      deco: [
        polygon([30, 0], [170, 0], [170, 96], [30, 96]),
        polygon([0, 112], [200, 112], [190, 130], [10, 130]),
      ],
    },
    {
      id: 'net.router',
      ru: 'Маршрутизатор',
      en: 'Router',
      ruSyn: ['роутер', 'шлюз сети'],
      enSyn: ['gateway', 'edge router'],
      base: { type: 'ellipse', w: 160, h: 72 },
      deco: [polyline([52, 46], [108, 46], [96, 34]), polyline([108, 26], [52, 26], [64, 38])],
    },
    {
      id: 'net.switch',
      ru: 'Коммутатор',
      en: 'Switch',
      ruSyn: ['свитч', 'хаб'],
      enSyn: ['hub', 'l2 switch'],
      base: { type: 'rectangle', w: 180, h: 72 },
      deco: [
        polyline([40, 26], [140, 26]),
        polyline([40, 46], [140, 46]),
        polyline([128, 14], [140, 26], [128, 38]),
        polyline([52, 34], [40, 46], [52, 58]),
      ],
    },
    {
      id: 'net.firewall',
      ru: 'Межсетевой экран',
      en: 'Firewall',
      ruSyn: ['фаервол', 'брандмауэр', 'стена'],
      enSyn: ['firewall', 'security wall'],
      base: { type: 'rectangle', w: 160, h: 96 },
      deco: [
        polyline([0, 32], [160, 32]),
        polyline([0, 64], [160, 64]),
        polyline([80, 0], [80, 32]),
        polyline([40, 32], [40, 64]),
        polyline([120, 32], [120, 64]),
        polyline([80, 64], [80, 96]),
      ],
    },
    {
      id: 'net.accessPoint',
      ru: 'Точка доступа Wi-Fi',
      en: 'Wi-Fi access point',
      ruSyn: ['вайфай', 'точка доступа', 'беспроводная сеть'],
      enSyn: ['wifi', 'wireless', 'access point'],
      base: { type: 'rectangle', w: 120, h: 56, rounded: true },
      deco: [
        polyline(...arc(60, 56, 26, 26, 200, 340)),
        polyline(...arc(60, 56, 46, 46, 205, 335)),
      ],
    },
    {
      id: 'net.internet',
      ru: 'Интернет',
      en: 'Internet',
      ruSyn: ['облако', 'сеть', 'внешняя сеть', 'www'],
      enSyn: ['cloud', 'network', 'wan', 'www'],
      base: { type: 'rectangle', w: 200, h: 120, hidden: true },
      deco: [...cloudDeco(200, 120)],
    },
  ],
}
