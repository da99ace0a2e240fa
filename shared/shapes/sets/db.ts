/*
 * Holds the database shapes as data: for each one its names and search words in two languages, a
 * base, and the lines over it. Points are canvas units from the top left corner, so they have to
 * change together with the size of the base: the table's lines at 30, 60 and 90 cut its height of
 * 120 into four equal rows. The cylinder and the replica hide their base and are drawn by their
 * lines alone.
 */
import { clusterDeco, cylinderDeco, polyline, schemaDeco } from '../decorations'
import { type Point, round } from '../geometry'
import type { ShapeSetSpec } from '../shape-spec'

/**
 * Computed once at load and used twice by the replica: moved for the solid copy, unmoved for the
 * dashed one.
 */
const cylinder = cylinderDeco(120, 140)
/**
 * Moves a point 30 right and 20 down. The far corner of the 120 by 140 cylinder thus lands on 150,
 * 160, which is the base size of the replica, so these numbers belong together.
 */
const inFront = ([x, y]: Point): Point => [round(x + 30), round(y + 20)]

/**
 * The catalogue keeps the order of the items. Other sets can borrow an item by its id, so a
 * renamed id breaks such references when the catalogue is built.
 */
export const DB_SET: ShapeSetSpec = {
  id: 'db',
  title: { ru: 'Базы данных', en: 'Databases' },
  items: [
    {
      id: 'db.table',
      ru: 'Таблица',
      en: 'Table',
      ruSyn: ['сущность', 'entity', 'строки'],
      enSyn: ['entity', 'rows', 'relation'],
      base: { type: 'rectangle', w: 180, h: 120 },
      deco: [
        polyline([0, 30], [180, 30]),
        polyline([0, 60], [180, 60]),
        polyline([0, 90], [180, 90]),
      ],
    },
    {
      id: 'db.view',
      ru: 'Представление',
      en: 'View',
      ruSyn: ['вьюха', 'view', 'витрина'],
      enSyn: ['view', 'projection'],
      base: { type: 'rectangle', w: 180, h: 120, dashed: true },
      deco: [polyline([0, 30], [180, 30])],
    },
    {
      id: 'db.cylinder',
      ru: 'Цилиндр БД',
      en: 'Database cylinder',
      ruSyn: ['база', 'бочка', 'хранилище'],
      enSyn: ['database', 'barrel', 'store', 'rds', 'aurora', 'cloud sql', 'azure sql'],
      base: { type: 'rectangle', w: 120, h: 140, hidden: true },
      deco: [...cylinderDeco(120, 140)],
    },
    {
      id: 'db.cluster',
      ru: 'Кластер',
      en: 'Cluster',
      ruSyn: ['шард', 'группа узлов'],
      enSyn: ['shard', 'node group'],
      base: { type: 'rectangle', w: 440, h: 280, rounded: true, dashed: true },
      deco: [...clusterDeco(440, 280)],
    },
    {
      id: 'db.cache',
      ru: 'Кэш',
      en: 'Cache',
      ruSyn: ['redis', 'память', 'быстрый слой'],
      enSyn: ['redis', 'memory', 'fast layer'],
      base: { type: 'rectangle', w: 160, h: 96, rounded: true },
      deco: [polyline([72, 20], [56, 52], [78, 52], [64, 78])],
    },
    {
      id: 'db.index',
      ru: 'Индекс',
      en: 'Index',
      ruSyn: ['btree', 'ключ поиска'],
      enSyn: ['btree', 'search key'],
      base: { type: 'rectangle', w: 160, h: 96 },
      deco: [
        polyline([40, 0], [40, 96]),
        polyline([40, 32], [160, 32]),
        polyline([40, 64], [160, 64]),
      ],
    },
    {
      id: 'db.schema',
      ru: 'Схема',
      en: 'Schema',
      ruSyn: ['неймспейс', 'пространство имён'],
      enSyn: ['namespace', 'database schema'],
      base: { type: 'rectangle', w: 440, h: 280, dashed: true },
      deco: [...schemaDeco(440, 280)],
    },
    {
      id: 'db.replica',
      ru: 'Реплика',
      en: 'Replica',
      ruSyn: ['копия', 'слейв', 'зеркало'],
      enSyn: ['copy', 'follower', 'mirror'],
      base: { type: 'rectangle', w: 150, h: 160, hidden: true },
      deco: [
        ...cylinder.map(({ points }) => ({ points: points.map(inFront) })),
        ...cylinder.map(line => ({ ...line, dashed: true })),
      ],
    },
  ],
}
