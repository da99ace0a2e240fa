#!/usr/bin/python3
"""Joins two parts of one variable font: join-fonts.py BASE.woff2 MORE.woff2 OUT.woff2

Fonts come cut by script, with the space in the Latin part. Russian text then changes its font at
every blank, and the browser shapes each word by itself: a key in a long paragraph takes ten times
as long. Needs Debian's python3-fonttools and python3-brotli.
"""
import sys
from fontTools.ttLib import TTFont
from fontTools.ttLib.tables import otTables

VARIATION_INDEX = 0x8000


def main(base_path, more_path, out_path):
    base, more = TTFont(base_path), TTFont(more_path)
    known = set(base.getGlyphOrder())
    new = [name for name in more.getGlyphOrder() if name not in known]
    join_outlines(base, more, new)
    for tag in ("HVAR", "VVAR"):
        if tag in base:
            join_advances(base[tag].table, more[tag].table, base, more, new)
    join_positions(base, more, set(new))
    join_characters(base, more)
    base.save(out_path)


def join_outlines(base, more, new):
    glyphs, variations = base["glyf"], base["gvar"].variations
    added = {name: (more["glyf"][name], more["gvar"].variations.get(name, [])) for name in new}
    metrics = [tag for tag in ("hmtx", "vmtx") if tag in base]
    base.setGlyphOrder(base.getGlyphOrder() + new)
    glyphs.glyphOrder = base.getGlyphOrder()
    for name, (glyph, variation) in added.items():
        glyphs.glyphs[name] = glyph
        variations[name] = variation
        for tag in metrics:
            base[tag][name] = more[tag][name]
    base["maxp"].numGlyphs = len(base.getGlyphOrder())


def join_characters(base, more):
    found = more.getBestCmap()
    for table in base["cmap"].tables:
        if table.isUnicode():
            table.cmap = {**found, **table.cmap}


def join_advances(table, others, base, more, new):
    """Both tables say for each glyph in which row its changes of width stand."""
    shift = append_store(table.VarStore, others.VarStore)
    field = "AdvWidthMap" if hasattr(table, "AdvWidthMap") else "AdvHeightMap"
    mapping = full_mapping(getattr(table, field), base, len(base.getGlyphOrder()) - len(new))
    other_mapping = full_mapping(getattr(others, field), more, len(more.getGlyphOrder()))
    for name in new:
        mapping[name] = other_mapping[name] + (shift << 16)
    joined = getattr(table, field) or otTables.VarIdxMap()
    joined.mapping = mapping
    setattr(table, field, joined)
    for side in ("LsbMap", "RsbMap", "TsbMap", "BsbMap", "VOrgMap"):
        if hasattr(table, side):
            setattr(table, side, None)


def full_mapping(index_map, font, count):
    if index_map:
        return dict(index_map.mapping)
    return {name: at for at, name in enumerate(font.getGlyphOrder()[:count])}


def append_store(store, others):
    """Returns by how much the outer indices of `others` move."""
    regions, shift = store.VarRegionList, len(store.VarData)
    region_shift = len(regions.Region)
    regions.Region += others.VarRegionList.Region
    regions.RegionCount = len(regions.Region)
    for data in others.VarData:
        data.VarRegionIndex = [index + region_shift for index in data.VarRegionIndex]
    store.VarData += others.VarData
    store.VarDataCount = len(store.VarData)
    return shift


def join_positions(base, more, new):
    definitions, other_definitions = base["GDEF"].table, more["GDEF"].table
    shift = append_store(definitions.VarStore, other_definitions.VarStore)
    for name, kind in other_definitions.GlyphClassDef.classDefs.items():
        if name in new:
            definitions.GlyphClassDef.classDefs[name] = kind

    positions, others = base["GPOS"].table, more["GPOS"].table
    places = {}
    for at, lookup in enumerate(others.LookupList.Lookup):
        lookup.SubTable = [part for part in lookup.SubTable if keep_new(part, new)]
        lookup.SubTableCount = len(lookup.SubTable)
        if lookup.SubTable:
            move_devices(lookup, shift, set())
            places[at] = len(positions.LookupList.Lookup)
            positions.LookupList.Lookup.append(lookup)
    positions.LookupList.LookupCount = len(positions.LookupList.Lookup)
    added = {record.FeatureTag: record.Feature for record in others.FeatureList.FeatureRecord}
    for record in positions.FeatureList.FeatureRecord:
        feature = added.get(record.FeatureTag)
        used = feature.LookupListIndex if feature else []
        record.Feature.LookupListIndex += [places[at] for at in used if at in places]
        record.Feature.LookupCount = len(record.Feature.LookupListIndex)


def keep_new(part, new):
    """What concerns the glyphs of both is in the base already. False: nothing is left."""
    part = getattr(part, "ExtSubTable", part)
    kind = type(part).__name__
    if kind == "PairPos":
        if part.Format == 1:
            kept = [(n, s) for n, s in zip(part.Coverage.glyphs, part.PairSet) if n in new]
            part.Coverage.glyphs, part.PairSet = [n for n, _ in kept], [s for _, s in kept]
            part.PairSetCount = len(kept)
        else:
            part.Coverage.glyphs = [name for name in part.Coverage.glyphs if name in new]
        return bool(part.Coverage.glyphs)
    if kind == "MarkBasePos":
        rows = zip(part.BaseCoverage.glyphs, part.BaseArray.BaseRecord)
        kept = [(n, r) for n, r in rows if n in new]
        part.BaseCoverage.glyphs = [n for n, _ in kept]
        part.BaseArray.BaseRecord = [r for _, r in kept]
        part.BaseArray.BaseCount = len(kept)
        return bool(kept)
    return False


def move_devices(thing, shift, seen):
    if id(thing) in seen:
        return
    seen.add(id(thing))
    if isinstance(thing, otTables.Device):
        if thing.DeltaFormat == VARIATION_INDEX:
            thing.StartSize += shift
    elif isinstance(thing, (list, tuple)):
        for each in thing:
            move_devices(each, shift, seen)
    elif hasattr(thing, "__dict__"):
        for each in vars(thing).values():
            move_devices(each, shift, seen)


main(*sys.argv[1:])
