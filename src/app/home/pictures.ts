// The pictures that decorate the home screen.
import { html } from 'lit-html';

export const BANNER = html`
  <svg width="100%" height="56" aria-hidden="true">
    <defs>
      <g id="bannercube">
        <path d="M0 5 10 0l10 5-10 5z" fill="var(--cube-a)"/>
        <path d="M0 5l10 5v10L0 15z" fill="var(--cube-b)"/>
        <path d="M20 5l-10 5v10l10-5z" fill="var(--cube-c)"/>
      </g>
      <pattern id="cubes" width="60" height="34" patternUnits="userSpaceOnUse">
        <use href="#bannercube" x="-20" y="-10"/>
        <use href="#bannercube" x="40" y="-10"/>
        <use href="#bannercube" x="10" y="7"/>
        <use href="#bannercube" x="-20" y="24"/>
        <use href="#bannercube" x="40" y="24"/>
      </pattern>
    </defs>
    <rect width="100%" height="56" fill="url(#cubes)"/>
  </svg>`;

export const ROCKET = html`
  <svg viewBox="0 0 120 96" width="120" height="96" aria-hidden="true">
    <g stroke-linejoin="round">
      <ellipse cx="30" cy="78" rx="22" ry="10" fill="var(--cloud-2)"/>
      <ellipse cx="92" cy="74" rx="22" ry="11" fill="var(--cloud-2)"/>
      <path d="M54 66c-2 8 0 14 6 22 6-8 8-14 6-22z" fill="#f7a24a"/>
      <path d="M57 66c-1 5 0 8 3 13 3-5 4-8 3-13z" fill="#ffe0b3"/>
      <path d="M48 46 36 60v10l12-6zM72 46l12 14v10l-12-6z" fill="#d97a1e" stroke="#8a4a10"/>
      <path d="M60 6c-9 9-13 20-13 32 0 10 2 18 5 28h16c3-10 5-18 5-28 0-12-4-23-13-32z" fill="#dbe6f1" stroke="#2f4a66"/>
      <path d="M60 6c9 9 13 20 13 32 0 10-2 18-5 28h-6c3-12 4-20 4-30 0-12-2-21-6-30z" fill="#9fb9d4"/>
      <circle cx="60" cy="34" r="6.5" fill="#2f8be0" stroke="#2f4a66" stroke-width="2"/>
      <ellipse cx="46" cy="86" rx="24" ry="9" fill="var(--cloud)"/>
      <ellipse cx="76" cy="87" rx="26" ry="9" fill="var(--cloud)"/>
    </g>
  </svg>`;

export const TICK_OVER_PLATE = html`
  <svg viewBox="0 0 120 96" width="120" height="96" aria-hidden="true">
    <g stroke-linejoin="round">
      <path d="M60 52 108 72 60 92 12 72z" fill="#c9dbec" stroke="#2f4a66"/>
      <path d="M12 72v5l48 19V92zM108 72v5L60 96V92z" fill="#6f97c2" stroke="#2f4a66"/>
      <ellipse cx="34" cy="72" rx="7" ry="3.4" fill="#2f4a66"/>
      <ellipse cx="86" cy="72" rx="7" ry="3.4" fill="#2f4a66"/>
      <path d="M60 66 52 54h16z" fill="#3aa757"/>
      <circle cx="60" cy="32" r="25" fill="#3aa757"/>
      <path d="m48 33 9 9 17-19" fill="none" stroke="#fff" stroke-width="5.5" stroke-linecap="round"/>
    </g>
  </svg>`;
