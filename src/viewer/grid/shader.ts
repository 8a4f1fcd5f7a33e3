// The grid as the graphics card draws it: for every pixel the place on the ground that its view ray meets, and
// from there how much of each line family covers the pixel. Lines closer than two pixels become an even tone,
// so nothing flickers at grazing views. Without a graphics card most of a frame's time goes here, into divisions
// and roots above all.

export const GRID_VERTEX = `
  void main() { gl_Position = projectionMatrix * modelViewMatrix * vec4(position, 1.0); }`;

export const GRID_FRAGMENT = `
  uniform float uS, uRatio, uT, uDpr, uMinorA, uMajorA, uBorderA, uHalf, uOrtho;
  uniform vec2 uCenter, uAxis;
  uniform vec3 uMinorCol, uMajorCol, uBorderCol, uAxisX, uAxisY, uEye, uRight, uUp, uFwd;
  uniform vec4 uProj, uView;

  float lines(vec2 p, float spacing, vec2 pixelsPerMm) {
    vec2 apart = spacing * pixelsPerMm;
    vec2 off = abs(fract(p * (1.0 / spacing) - 0.5) - 0.5) * apart;
    vec2 sharp = clamp(uDpr * 0.5 + 0.5 - off, 0.0, 1.0);
    vec2 cover = mix(min(uDpr / apart, 0.4), sharp, smoothstep(2.0, 6.5, apart));
    return max(cover.x, cover.y);
  }
  void lay(inout vec4 sum, vec3 colour, float a) {
    sum = vec4(mix(sum.rgb, colour, a), sum.a * (1.0 - a) + a);
  }

  void main() {
    vec2 n = 2.0 * (gl_FragCoord.xy - uView.xy) / uView.zw - 1.0;
    vec2 s = n * uProj.xy + uProj.zw;
    vec3 across = s.x * uRight + s.y * uUp;
    vec3 origin = uOrtho > 0.5 ? uEye + across : uEye;
    vec3 dir = uOrtho > 0.5 ? uFwd : uFwd + across;
    // Worked out before any pixel is given up, since neighbours share their differences.
    float along = -origin.z / (abs(dir.z) < 1e-7 ? 1e-7 : dir.z);
    vec2 p = (origin + along * dir).xy;
    vec2 dx = dFdx(p);
    vec2 dy = dFdy(p);
    vec2 g = inversesqrt(max(dx * dx + dy * dy, 1e-24));
    vec2 inside = uHalf - abs(p - uCenter);
    if (abs(dir.z) < 1e-7 || (uOrtho < 0.5 && along <= 0.0) || min(inside.x, inside.y) < 0.0) discard;

    vec4 c = vec4(0.0);
    lay(c, uMinorCol, lines(p, uS, g) * uMinorA * uT);
    lay(c, mix(uMinorCol, uMajorCol, uT), lines(p, uS * uRatio, g) * mix(uMinorA, uMajorA, uT));
    lay(c, uMajorCol, lines(p, uS * uRatio * uRatio, g) * uMajorA);
    vec2 axis = clamp(1.0 - abs(p - uAxis) * g / (1.2 * uDpr), 0.0, 1.0);
    lay(c, uAxisX, axis.y);
    lay(c, uAxisY, axis.x);
    vec2 rim = inside * g;
    lay(c, uBorderCol, clamp(1.0 - min(rim.x, rim.y) / (1.9 * uDpr), 0.0, 1.0) * uBorderA);

    float a = c.a * smoothstep(0.0, 0.015, abs(normalize(dir).z));
    if (a < 0.004) discard;
    gl_FragColor = vec4(c.rgb / max(c.a, 1e-5), a);
  }`;
