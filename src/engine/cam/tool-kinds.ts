// The kinds of tool by name.

// biome-ignore format: a table
export const TOOL_TYPES = {
  flat: 'Flat end mill', ball: 'Ball end mill', bull: 'Bull nose end mill', drill: 'Drill', chamfer: 'Chamfer mill',
  face: 'Face mill', spot: 'Spot drill', dovetail: 'Dovetail cutter', taper: 'Tapered mill',
  slotmill: 'Slot mill (T-slot / keyseat)', lollipop: 'Lollipop mill', radius: 'Radius (corner rounding) mill',
  form: 'Form mill', threadmill: 'Thread mill', engrave: 'Engraving tool', center: 'Center drill',
  cbore: 'Counterbore', csink: 'Countersink', reamer: 'Reamer', boring: 'Boring bar',
  tapR: 'Tap, right hand', tapL: 'Tap, left hand', probe: 'Touch probe',
  laser: 'Laser cutter', waterjet: 'Waterjet', plasma: 'Plasma cutter', extruder: '3D printer nozzle (FFF)',
  turngeneral: 'Turning tool, general', turngroove: 'Turning tool, grooving / parting',
  turnthread: 'Turning tool, threading', turnboring: 'Turning tool, boring bar', turncustom: 'Turning tool, custom',
};
export type ToolKind = keyof typeof TOOL_TYPES;
