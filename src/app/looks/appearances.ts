// How bodies may look, by the name that the user chooses; the order is the order of the lists.

export interface Appearance {
  cat: string;
  color: number;
  metal: number;
  rough: number;
  opacity?: number;
  tex?: 'wood' | 'concrete' | 'fabric' | 'grass';
}

export const APPEARANCES: Record<string, Appearance> = {
  'Steel - Satin': { cat: 'Metal', color: 0x8d9096, metal: 0.6, rough: 0.5 },
  'Steel - Polished': { cat: 'Metal', color: 0xaeb3b9, metal: 0.9, rough: 0.2 },
  'Aluminum - Satin': { cat: 'Metal', color: 0xc3c7cc, metal: 0.7, rough: 0.45 },
  'Aluminum - Anodized Black': { cat: 'Metal', color: 0x2a2c30, metal: 0.5, rough: 0.5 },
  'Aluminum - Anodized Red': { cat: 'Metal', color: 0xb8232e, metal: 0.5, rough: 0.45 },
  'Aluminum - Anodized Blue': { cat: 'Metal', color: 0x2a5db8, metal: 0.5, rough: 0.45 },
  'Brass - Satin': { cat: 'Metal', color: 0xc9a44c, metal: 0.8, rough: 0.4 },
  'Copper - Polished': { cat: 'Metal', color: 0xc77a4a, metal: 0.9, rough: 0.25 },
  Titanium: { cat: 'Metal', color: 0x9a9ca3, metal: 0.7, rough: 0.5 },
  'Gold - Polished': { cat: 'Metal', color: 0xe3b53a, metal: 0.95, rough: 0.2 },
  'Plastic - Matte (Black)': { cat: 'Plastic', color: 0x1f2124, metal: 0, rough: 0.9 },
  'Plastic - Matte (White)': { cat: 'Plastic', color: 0xe9ebee, metal: 0, rough: 0.85 },
  'Plastic - Matte (Red)': { cat: 'Plastic', color: 0xc8322b, metal: 0, rough: 0.85 },
  'Plastic - Matte (Blue)': { cat: 'Plastic', color: 0x2e63c9, metal: 0, rough: 0.85 },
  'Plastic - Matte (Green)': { cat: 'Plastic', color: 0x3d9b4f, metal: 0, rough: 0.85 },
  'Plastic - Matte (Yellow)': { cat: 'Plastic', color: 0xe8c23a, metal: 0, rough: 0.85 },
  'Plastic - Matte (Orange)': { cat: 'Plastic', color: 0xe8812e, metal: 0, rough: 0.85 },
  'Plastic - Glossy (Black)': { cat: 'Plastic', color: 0x1a1c1f, metal: 0.1, rough: 0.25 },
  'Plastic - Glossy (White)': { cat: 'Plastic', color: 0xf2f3f5, metal: 0.1, rough: 0.25 },
  'Plastic - Translucent (Clear)': { cat: 'Plastic', color: 0xd8e6f0, metal: 0, rough: 0.2, opacity: 0.45 },
  'PLA - Gray': { cat: 'Plastic', color: 0x8e9299, metal: 0, rough: 0.7 },
  'PETG - Black': { cat: 'Plastic', color: 0x202326, metal: 0.05, rough: 0.5 },
  'Paint - Enamel Glossy (Red)': { cat: 'Paint', color: 0xc1272d, metal: 0.1, rough: 0.2 },
  'Paint - Enamel Glossy (Blue)': { cat: 'Paint', color: 0x1f4e9c, metal: 0.1, rough: 0.2 },
  'Paint - Enamel Glossy (Black)': { cat: 'Paint', color: 0x141517, metal: 0.1, rough: 0.2 },
  'Paint - Enamel Glossy (White)': { cat: 'Paint', color: 0xf4f4f4, metal: 0.1, rough: 0.2 },
  'Paint - Powder Coat (Gray)': { cat: 'Paint', color: 0x6d7076, metal: 0.1, rough: 0.6 },
  'Paint - Powder Coat (Safety Yellow)': { cat: 'Paint', color: 0xf0c020, metal: 0.1, rough: 0.6 },
  Oak: { cat: 'Wood', color: 0xb8864e, metal: 0, rough: 0.8, tex: 'wood' },
  Walnut: { cat: 'Wood', color: 0x5e3b22, metal: 0, rough: 0.8, tex: 'wood' },
  Maple: { cat: 'Wood', color: 0xd9b382, metal: 0, rough: 0.8, tex: 'wood' },
  Pine: { cat: 'Wood', color: 0xd7b574, metal: 0, rough: 0.85, tex: 'wood' },
  'Glass - Clear': { cat: 'Glass', color: 0xcfe3ee, metal: 0, rough: 0.05, opacity: 0.3 },
  'Glass - Tinted Smoke': { cat: 'Glass', color: 0x4b5058, metal: 0, rough: 0.05, opacity: 0.5 },
  Mirror: { cat: 'Mirror', color: 0xe6eaee, metal: 1, rough: 0.05 },
  Concrete: { cat: 'Concrete', color: 0x9a9a95, metal: 0, rough: 0.95, tex: 'concrete' },
  'Fabric - Canvas': { cat: 'Fabric', color: 0xcfc6a8, metal: 0, rough: 1, tex: 'fabric' },
  'Rubber - Black': { cat: 'Other', color: 0x1b1b1b, metal: 0, rough: 0.95 },
  'Ceramic - White': { cat: 'Other', color: 0xf3f1ea, metal: 0, rough: 0.15 },
  'Liquid - Water': { cat: 'Liquid', color: 0x7fb2d8, metal: 0, rough: 0.05, opacity: 0.4 },
  'Sitework - Grass': { cat: 'Sitework', color: 0x4f8a3b, metal: 0, rough: 1, tex: 'grass' },
};

export function appearance(name: string | null | undefined): Appearance | undefined {
  return name && Object.hasOwn(APPEARANCES, name) ? APPEARANCES[name] : undefined;
}

// biome-ignore format: a list
export const APP_CATS = [
  'Concrete', 'Fabric', 'Glass', 'Liquid', 'Metal', 'Mirror', 'Miscellaneous', 'Other', 'Paint', 'Plastic', 'Sitework', 'Wood',
];

export const hex = (colour: number): string => `#${colour.toString(16).padStart(6, '0')}`;
